/*
 * Turns a tag's name and colour into one string and back, reads and builds the dictionaries of
 * clients, and picks the label that an item shows. The string is the name, a newline and the
 * components as decimal numbers with dots between them, as in "Work\n6". As data, a colour is the
 * same components as raw 16-bit values in the machine's byte order. Lists of dictionaries are
 * encoded through CreateEncodedTagString, and the label is found by decoding the strings again.
 */
#include "fsaccess/items/TagEncoding.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <limits>
#include <span>
#include <string>
#include <vector>

#include "foundation/Cast.h"
#include "platform/items/LabelColors.h"
#include "tamsket/PropertyValues.h"
#include "tamsket/Status.h"

constinit const QkStringRef kWayfenTagNameKey = "TagName"_qk;
constinit const QkStringRef kWayfenTagColorKey = "TagColor"_qk;
constinit const QkStringRef kWayfenTagIsVisibleKey = "TagIsVisible"_qk;
constinit const QkStringRef kWayfenTagIsPinnedKey = "TagIsPinned"_qk;

namespace {

constexpr char16_t kBeforeColour = '\n';
constexpr char16_t kBetweenComponents = '.';

std::vector<uint16_t> Components(QkDataRef colour) {
  const std::span<const uint8_t> bytes = colour->bytes();
  // Rounded down, so an odd last byte is left out: 5 bytes give 2 components.
  std::vector<uint16_t> components(bytes.size() / sizeof(uint16_t));
  // Copied as bytes, because the data need not be aligned for 16-bit reads.
  std::copy_n(bytes.begin(), components.size() * sizeof(uint16_t),
              reinterpret_cast<uint8_t*>(components.data()));
  return components;
}

TRef<QkDataRef> ColourData(const std::vector<uint16_t>& components) {
  const auto* const bytes = reinterpret_cast<const uint8_t*>(components.data());
  return ZvData::with(std::span(bytes, components.size() * sizeof(uint16_t)));
}

// The number that the text begins with, 0 when it begins with none.
uint16_t LeadingNumber(std::string_view text) {
  // Keeps its 0 when there are no digits or when the number is too large for 64 bits. Text after
  // the digits is ignored: "2x" gives 2.
  int64_t number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  // Keeps the low 16 bits, so 65537 becomes 1.
  return static_cast<uint16_t>(number);
}

int16_t NearestLabel(uint16_t red, uint16_t green, uint16_t blue) {
  int16_t nearest = 1;
  // Doubles hold the sum exactly; three times 65535 squared is about 12.9 thousand million, too
  // much for 32 bits.
  double least = std::numeric_limits<double>::max();
  for (size_t i = 0; i < kLabelColors.size(); ++i) {
    const QkColor& label = kLabelColors[i].color;
    const double r = red - label.red, g = green - label.green, b = blue - label.blue;
    const double distance = r * r + g * g + b * b;
    // Of two labels that are equally near, the one with the lower number stays.
    if (distance >= least) continue;
    least = distance;
    // Labels count from 1, the table from 0.
    nearest = static_cast<int16_t>(i + 1);
  }
  return nearest;
}

QkStringRef TagName(QkDictionaryRef tag) {
  // Null for a missing tag, a missing name and a name that is no string alike, so callers need one
  // test.
  return tag ? qk_cast<QkStringRef>(tag->objectForKey(kWayfenTagNameKey)) : nullptr;
}

}  // namespace

// -- One tag

TRef<QkStringRef> TagEncoding::CreateEncodedTagString(QkStringRef name, QkDataRef colour) {
  // A colour that is missing, empty or not made of whole components is dropped and the bare name
  // returned: 3 bytes would leave half a component.
  if (!colour || colour->length() == 0 || colour->length() % sizeof(uint16_t) != 0) return name;
  TString encoded(name);
  // The newline comes before the first component only, then dots: 65535, 0, 0, 65535 become
  // "\n65535.0.0.65535".
  char16_t before = kBeforeColour;
  for (const uint16_t component : Components(colour)) {
    encoded.Append(before).Append(std::to_string(component).c_str());
    before = kBetweenComponents;
  }
  return encoded.Held();
}

TRef<QkStringRef> TagEncoding::CreateEncodedTag(QkStringRef name, int16_t colour) {
  // The number 0 is written too, so the result is "Work\n0" and not "Work".
  return CreateEncodedTagString(name, ColourData({static_cast<uint16_t>(colour)}).get());
}

std::pair<TRef<QkStringRef>, TRef<QkDataRef>> TagEncoding::DecodeEncodedTagString(
    QkTypeRef encoded) {
  const TString text(qk_cast<QkStringRef>(encoded));
  // A string without a name is no tag; both parts come back null.
  if (text.IsEmpty() || text.GetUniChar(0) == kBeforeColour) return {};
  const int64_t end = text.IndexOf(kBeforeColour);
  // Null data means that no newline was there. A newline with nothing after it gives data of
  // length 0 instead.
  if (end < 0) return {text.Held(), nullptr};

  const std::string rest = text.SubStringFrom(end + 1).Str();
  std::string_view colour(rest);
  // Whatever follows a second newline is ignored.
  colour = colour.substr(0, colour.find(static_cast<char>(kBeforeColour)));
  std::vector<uint16_t> components;
  while (!colour.empty()) {
    const std::string_view piece = colour.substr(0, colour.find('.'));
    // Empty pieces are skipped and not read as 0: "1..2x" gives the components 1 and 2.
    if (!piece.empty()) components.push_back(LeadingNumber(piece));
    // Takes the piece and its dot. The last piece has no dot, and removing more than is left would
    // be undefined, hence the minimum.
    colour.remove_prefix(std::min(colour.size(), piece.size() + 1));
  }
  return {text.SubString(0, end).Held(), ColourData(components)};
}

// -- Dictionaries of clients

TRef<QkDictionaryRef> TagEncoding::CreateTagDictionary(QkStringRef name, QkDataRef colour) {
  // The name must not be null, as it is copied without a test; the colour may be.
  return ZvDictionary::with(
      {{kWayfenTagNameKey, name->copy()}, {kWayfenTagColorKey, colour ? colour->copy() : nullptr}});
}

int32_t TagEncoding::DecodeTagDictionary(QkDictionaryRef dictionary, TRef<QkStringRef>& name,
                                         int16_t& colour, bool& visible, bool& pinned) {
  if (!dictionary) return kStatusWrongType;
  // Defaults go in before the name is checked, so a nameless tag leaves these and not old values.
  // A null dictionary leaves the arguments as they were.
  name = nullptr;
  colour = 0;
  visible = true;
  pinned = false;
  name = TagName(dictionary);
  if (!name) return kStatusWrongType;

  const auto data = qk_cast<QkDataRef>(dictionary->objectForKey(kWayfenTagColorKey));
  // Only a single component fits a label number. A colour of four components has 8 bytes and
  // leaves 0.
  if (data && data->length() == sizeof colour)
    std::memcpy(&colour, data->bytes().data(), sizeof colour);
  // A missing key means visible and not pinned; only an explicit false hides a tag and only an
  // explicit true pins it.
  visible = !QkEqual(dictionary->objectForKey(kWayfenTagIsVisibleKey), kQkBooleanFalse);
  pinned = QkEqual(dictionary->objectForKey(kWayfenTagIsPinnedKey), kQkBooleanTrue);
  return 0;
}

int32_t TagEncoding::EncodedTags(QkArrayRef dictionaries, TRef<QkArrayRef>& encoded) {
  // A null list is encoded as an empty array, not as a failure.
  const TRef<ZvMutableArray*> tags =
      ZvMutableArray::withCapacity(dictionaries ? dictionaries->count() : 0);
  if (dictionaries) {
    for (const auto& entry : *dictionaries) {
      const auto tag = qk_cast<QkDictionaryRef>(entry.get());
      const QkStringRef name = TagName(tag);
      // One entry without a name fails the whole list. As the result is assigned only at the end,
      // the caller's array is then untouched.
      if (!name) return kStatusWrongType;
      const ZvObject* const colour = tag->objectForKey(kWayfenTagColorKey);
      // A missing colour is allowed, while a value of another type is an error and is not silently
      // dropped.
      if (colour && !qk_cast<QkDataRef>(colour)) return kStatusWrongType;
      const TRef<QkStringRef> text = CreateEncodedTagString(name, qk_cast<QkDataRef>(colour));
      tags->addObject(const_cast<QkString*>(text.get()));
    }
  }
  encoded = tags;
  return 0;
}

int32_t TagEncoding::EncodedTagsAndLabel(QkArrayRef pair, TRef<QkArrayRef>& encoded,
                                         int16_t& label) {
  // Gives null for a missing pair and for an index past its end, so a pair with tags alone has
  // label 0.
  const auto entry = [&](size_t i) {
    return pair && i < pair->count() ? pair->objectAtIndex(i) : nullptr;
  };
  const auto number = qk_cast<QkNumberRef>(entry(1));
  // Set before the tags are checked, so the label changes even when the call then fails.
  label = number ? static_cast<int16_t>(number->int64Value()) : 0;
  // Taking anything else for "no tags" would remove those that the item has.
  const auto tags = qk_cast<QkArrayRef>(entry(0));
  // A missing entry and an explicit null both mean no tags and lead to an empty array.
  if (!tags && entry(0) && entry(0) != kQkNull) return kStatusWrongType;
  return EncodedTags(tags, encoded);
}

std::set<TString> TagEncoding::TagsFromAttributes(QkArrayRef dictionaries) {
  std::set<TString> names;
  if (!dictionaries) return names;
  for (const auto& entry : *dictionaries) {
    const QkStringRef name = TagName(qk_cast<QkDictionaryRef>(entry.get()));
    // Entries without a usable name are skipped here and fail nothing, and equal names fall
    // together in the set.
    if (name && name->length() > 0) names.insert(TString(name));
  }
  return names;
}

// -- The label that an item shows

int16_t TagEncoding::ComputeEffectiveLabel(QkArrayRef encodedTags) {
  // Goes from the last tag to the first, so the last usable colour wins. The counter stays one
  // above the index, because an unsigned one could not pass below 0 to end the loop.
  for (size_t i = encodedTags ? encodedTags->count() : 0; i > 0; --i) {
    const TRef<QkDataRef> colour = DecodeEncodedTagString(encodedTags->objectAtIndex(i - 1)).second;
    if (!colour) continue;
    const std::vector<uint16_t> components = Components(colour.get());
    if (components.size() == 1) {
      // The number comes from the disk, where anybody may have written it.
      if (components[0] >= 1 && components[0] <= kLabelColors.size()) return components[0];
    } else if (components.size() == 4) {
      const uint16_t red = components[0], green = components[1], blue = components[2];
      // The three are ANDed, so the result is 0xFFFF only when each is. White ends the search, and
      // an earlier tag with label 2 is not shown; the fourth component is not looked at.
      if ((red & green & blue) == 0xFFFF) return kLabelNone;  // white stands for no colour
      return NearestLabel(red, green, blue);
    }
  }
  return kLabelNone;
}
