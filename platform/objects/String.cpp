/*
 * Implements strings kept either as ASCII bytes or as UTF-16 units. Immutable ones share one
 * allocation with their text, mutable ones hold a standard string of either kind. Code that serves
 * both kinds gets the text through WithText. The UTF-8 form of wide text is made on first use and
 * kept; each edit of a mutable string ends in Changed, which renews the length and drops that
 * form.
 */
#include "platform/objects/String.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <new>

#include "platform/objects/StringText.h"
#include "platform/objects/Unicode.h"

namespace {

// Immutable strings hold their text behind the object, in the same allocation.
class AsciiString final : public ZvString {
 public:
  // The second argument is what stands in the brackets of the new expression. MakeAscii asks for
  // length + 1, so "abc" gets 4 bytes behind the object, the last for the closing zero.
  static void* operator new(size_t size, size_t behind) { return ::operator new(size + behind); }
  // Chosen through the virtual destructor when QkRelease deletes the object. It passes no size on,
  // as the block is larger than the class.
  static void operator delete(void* memory) { ::operator delete(memory); }

  // The caller fills the text in.
  explicit AsciiString(size_t length) : ZvString(Lifetime::Counted, Form::Ascii, length) {
    // The text begins right behind the base, so this class can have no fields of its own.
    static_assert(sizeof(AsciiString) == sizeof(QkString));
    Text()[length] = 0;
  }
  char* Text() { return const_cast<char*>(asciiText()); }
};

class WideString final : public ZvString {
 public:
  static void* operator new(size_t size, size_t behind) { return ::operator new(size + behind); }
  static void operator delete(void* memory) { ::operator delete(memory); }

  explicit WideString(size_t length) : ZvString(Lifetime::Counted, Form::Wide, length) {
    // The cached UTF-8 form lies before the text, so a change of the fields must be matched in
    // kWideTextOffset.
    static_assert(sizeof(WideString) == kWideTextOffset);
  }
  char16_t* Text() { return const_cast<char16_t*>(wideText()); }
  std::string_view Utf8() const { return fUtf8.Of({wideText(), length()}); }

 private:
  Utf8Form fUtf8;
};

// New strings whose text the function writes. There must be text.

template <class F>
TRef<ZvString*> MakeAscii(size_t length, F write) {
  // The constructor has set the closing zero already; the function must fill exactly length bytes.
  TAutoRef<AsciiString*> string(new (length + 1) AsciiString(length));
  write(string->Text());
  return string;
}

template <class F>
TRef<ZvString*> MakeWide(size_t length, F write) {
  // Reserves no closing zero, unlike MakeAscii, so readers of this text must go by its length.
  TAutoRef<WideString*> string(new (length * sizeof(char16_t)) WideString(length));
  write(string->Text());
  return string;
}

TRef<ZvString*> MakeAscii(std::string_view text) {
  if (text.empty()) return ZvString::empty();
  return MakeAscii(text.size(), [&](char* to) { std::memcpy(to, text.data(), text.size()); });
}

TRef<ZvString*> MakeWide(std::u16string_view units) {
  return MakeWide(units.size(), [&](char16_t* to) { units.copy(to, units.size()); });
}

}  // namespace

std::string_view Utf8Form::Of(std::u16string_view units) const {
  // Acquire pairs with the exchange below, so a thread that sees the pointer also sees the
  // finished bytes.
  const std::string* text = fText.load(std::memory_order_acquire);
  if (!text) {
    auto* const made = new std::string(EncodeUtf8(units));
    // Several threads may encode at once, but one pointer is stored. When the exchange fails
    // because another is there, it loads that one into text, which is returned below.
    if (fText.compare_exchange_strong(text, made)) return *made;
    delete made;  // another thread was first
  }
  return *text;
}

// Views handed out by Of point into the text deleted here, so they must not be used after the
// string changes.
void Utf8Form::Forget() {
  delete fText.exchange(nullptr, std::memory_order_relaxed);
}

// -- Text

const char* QkString::mutableAscii() const {
  return isAscii() ? static_cast<const ZvMutableString*>(this)->fAscii.c_str() : nullptr;
}

const char16_t* QkString::mutableWide() const {
  return isAscii() ? nullptr : static_cast<const ZvMutableString*>(this)->fWide.c_str();
}

std::string_view QkString::wideUtf8() const {
  if (fForm == Form::Wide) return static_cast<const WideString*>(this)->Utf8();
  const auto* string = static_cast<const ZvMutableString*>(this);
  return string->fUtf8.Of(string->fWide);
}

std::u16string QkString::characters(QkRange range) const {
  return WithText(*this, [&](auto text) {
    // A length that reaches past the end is cut: {3, 5} of "abcde" gives "de". A location past the
    // end throws.
    const auto part = text.substr(range.location, range.length);
    return std::u16string(part.begin(), part.end());
  });
}

void QkString::copyCharacters(QkRange range, char16_t* to) const {
  WithText(*this, [&](auto text) {
    // The caller provides room for the units; no closing zero is written.
    for (const auto unit : text.substr(range.location, range.length)) *to++ = UnitOf(unit);
  });
}

TRef<ZvString*> QkString::substring(QkRange range) const {
  // Here nothing cuts the range, so it must lie within the string.
  if (isAscii()) return MakeAscii({asciiText() + range.location, range.length});
  return ZvString::withCharacters({wideText() + range.location, range.length});
}

std::optional<size_t> QkString::find(const QkString& needle, QkRange range) const {
  return WithText(*this, [&](auto text) {
    return WithText(needle, [&](auto sought) -> std::optional<size_t> {
      const auto part = text.substr(range.location, range.length);
      size_t found;
      // Text of the same kind uses the view's own search; mixed kinds are compared unit by unit,
      // so an ASCII needle is found in wide text. The place found counts from the start of the
      // part: "b" in "abab" from 2 is at 1 there, and 3 is returned.
      if constexpr (std::is_same_v<decltype(part), const decltype(sought)>) {
        found = part.find(sought);
      } else {
        const auto same = [](auto x, auto y) { return UnitOf(x) == UnitOf(y); };
        const auto at = std::search(part.begin(), part.end(), sought.begin(), sought.end(), same);
        found = at == part.end() ? part.npos : static_cast<size_t>(at - part.begin());
      }
      if (found == part.npos) return std::nullopt;
      return range.location + found;
    });
  });
}

// -- Object

QkTypeID QkString::typeID() const {
  return kTypeID;
}

bool QkString::isEqual(QkTypeRef other) const {
  if (this == other) return true;
  if (!other || other->typeID() != kTypeID) return false;
  return isEqualToString(*static_cast<QkStringRef>(other));
}

// Both forms hash their UTF-8 bytes, so the same text gives the same hash whether it is stored
// narrow or wide. Both loops stop at a zero character, and what follows it does not count.
size_t QkString::hash() const {
  uint64_t hash = 0xcbf29ce484222325;
  const auto add = [&](char byte) {
    // Without the cast, a negative char would be extended with ones and change the upper bits as
    // well.
    hash = (hash ^ static_cast<unsigned char>(byte)) * 0x100000001b3;
  };
  if (isAscii()) {
    for (const char* at = asciiText(); *at; ++at) add(*at);
    return hash;
  }
  // Names are hashed long before their UTF-8 form is needed, and most never need one.
  std::u16string_view units(wideText(), length());
  for (char bytes[4]; !units.empty() && units[0] != 0;) {
    for (size_t i = 0, count = EncodeNextCharacter(units, bytes); i < count; ++i) add(bytes[i]);
  }
  return hash;
}

std::string QkString::description() const {
  return std::string(utf8());
}

TRef<ZvObject*> QkString::copy() const {
  // An immutable string can share itself. A mutable one needs a real copy, which later edits must
  // not reach.
  if (!isMutable()) return const_cast<QkString*>(this);
  return isAscii() ? MakeAscii({asciiText(), length()})
                   : ZvString::withCharacters({wideText(), length()});
}

TRef<ZvObject*> QkString::mutableCopy() const {
  return ZvMutableString::with(this);
}

// -- Making strings

TRef<ZvString*> ZvString::withUTF8(std::string_view text) {
  if (IsAsciiText(text)) return MakeAscii(text);
  const std::optional<std::u16string> units = DecodeUtf8(text, InvalidBytes::Refuse);
  // Bytes that are not valid UTF-8 give null, so callers must check the result.
  return units ? MakeWide(*units) : nullptr;
}

TRef<ZvString*> ZvString::withFileName(std::string_view bytes) {
  // Has no null result: it relies on Keep to decode whatever bytes a name holds.
  return IsAsciiText(bytes) ? MakeAscii(bytes) : MakeWide(*DecodeUtf8(bytes, InvalidBytes::Keep));
}

TRef<ZvString*> ZvString::withCharacters(std::u16string_view units) {
  // True for no units at all, so an empty text passes this test and is answered by empty() below.
  const bool ascii = std::all_of(units.begin(), units.end(), [](char16_t u) { return u < 0x80; });
  if (!ascii) return MakeWide(units);
  if (units.empty()) return empty();
  return MakeAscii(units.size(), [&](char* to) { std::copy(units.begin(), units.end(), to); });
}

// Measures first, then writes everything into a single allocation. One wide part makes the whole
// result wide. The parts must not be null, nor change between the two passes.
TRef<ZvString*> ZvString::joining(std::span<const QkStringRef> parts) {
  size_t length = 0;
  bool ascii = true;
  for (const QkStringRef part : parts) {
    length += part->length();
    ascii = ascii && part->isAscii();
  }
  if (length == 0) return empty();
  if (ascii) {
    return MakeAscii(length, [&](char* to) {
      for (const QkStringRef part : parts) {
        to = std::copy_n(part->asciiText(), part->length(), to);
      }
    });
  }
  return MakeWide(length, [&](char16_t* to) {
    for (const QkStringRef part : parts) {
      part->copyCharacters(part->fullRange(), to);
      to += part->length();
    }
  });
}

// -- Mutable strings

ZvMutableString::ZvMutableString() : ZvString(Lifetime::Counted, Form::MutableAscii, 0) {}

TRef<ZvMutableString*> ZvMutableString::make() {
  return TAutoRef<ZvMutableString*>(new ZvMutableString);
}

TRef<ZvMutableString*> ZvMutableString::with(QkStringRef text) {
  TRef<ZvMutableString*> string = make();
  if (text) string->append(*text);
  return string;
}

void ZvMutableString::append(const QkString& text) {
  replace({length(), 0}, text);
}

void ZvMutableString::append(char16_t unit) {
  // Must come before the form is tested, since it may change which of the two buffers takes the
  // unit.
  if (unit >= 0x80) Widen();
  if (isAscii()) {
    fAscii.push_back(static_cast<char>(unit));
  } else {
    fWide.push_back(unit);
  }
  Changed();
}

void ZvMutableString::setCharacters(std::u16string_view units) {
  // The text is wide from now on, even if all units are ASCII.
  fWide.assign(units);
  fAscii = {};
  fForm = Form::MutableWide;
  Changed();
}

void ZvMutableString::replace(QkRange range, const QkString& text) {
  // Wide text does not fit into fAscii, so the string widens first. Putting "é" at {1, 1} of "abc"
  // makes fWide "aéc", still of length 3. The range must lie within the string.
  if (!text.isAscii()) Widen();
  const auto replaceIn = [&](auto& own) {
    const auto from = own.begin() + static_cast<ptrdiff_t>(range.location);
    const auto to = from + static_cast<ptrdiff_t>(range.length);
    WithText(text, [&](auto units) { own.replace(from, to, units.begin(), units.end()); });
  };
  isAscii() ? replaceIn(fAscii) : replaceIn(fWide);
  Changed();
}

void ZvMutableString::Widen() {
  if (!isAscii()) return;
  // Each byte becomes one unit, so ranges and length stay right. The callers run Changed after
  // their own edit.
  fWide.assign(fAscii.begin(), fAscii.end());
  fAscii = {};
  fForm = Form::MutableWide;
}

void ZvMutableString::Changed() {
  fLength = isAscii() ? fAscii.size() : fWide.size();
  fUtf8.Forget();
}
