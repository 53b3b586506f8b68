// Setting labels, and tags along with them.
#pragma once

#include <cstdint>

#include "platform/objects/Collections.h"

class TFSInfo;

// `previous` is the label that the disk held, which may be newer than the record's. Returns a
// status.
int32_t ExchangeLabel(const TFSInfo& record, int16_t label, int16_t& previous);

// Either both or neither. The tags are as TagEncoding.h encodes them; none removes those that the
// item has. Returns a status.
int32_t SetEncodedTagsAndLabel(TFSInfo& record, QkArrayRef encodedTags, int16_t label);
