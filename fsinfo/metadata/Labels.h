// For the setters that must know which label they have replaced.
#pragma once

#include <cstdint>

class TFSInfo;

// `previous` is the label that the disk held, which may be newer than the record's. Returns a
// status.
int32_t ExchangeLabel(const TFSInfo& record, int16_t label, int16_t& previous);
