// The two forms of an item's tags: the strings that stand on disk, and the dictionaries that
// clients see. TQkURLInfo inherits these functions. They keep no state; any thread may call them.
#pragma once

#include <cstdint>
#include <set>
#include <utility>

#include "foundation/String.h"
#include "platform/objects/Collections.h"
#include "platform/objects/Values.h"
#include "tamsket/Tags.h"

class TagEncoding {
 public:
  // A colour is a sequence of 16-bit components: one for a legacy label number, four for a colour.
  static TRef<QkStringRef> CreateEncodedTagString(QkStringRef name, QkDataRef colour);
  static TRef<QkStringRef> CreateEncodedTag(QkStringRef name, int16_t colour);
  static std::pair<TRef<QkStringRef>, TRef<QkDataRef>> DecodeEncodedTagString(QkTypeRef encoded);

  static TRef<QkDictionaryRef> CreateTagDictionary(QkStringRef name, QkDataRef colour);
  static int32_t DecodeTagDictionary(QkDictionaryRef dictionary, TRef<QkStringRef>& name,
                                     int16_t& colour, bool& visible, bool& pinned);

  static int32_t EncodedTags(QkArrayRef dictionaries, TRef<QkArrayRef>& encoded);
  static int32_t EncodedTagsAndLabel(QkArrayRef pair, TRef<QkArrayRef>& encoded, int16_t& label);
  static std::set<TString> TagsFromAttributes(QkArrayRef dictionaries);
  static int16_t ComputeEffectiveLabel(QkArrayRef encodedTags);  // 0 to 7
};
