// Strings of the platform layer.
//
// Lengths and indices count UTF-16 units. Pure ASCII text is kept as bytes, so that its UTF-8 form
// is the storage itself; other text is kept as UTF-16, and its UTF-8 form is made once, when first
// asked for. An immutable string is one allocation and may be shared by any number of threads.
//
// File names on Linux are bytes. A byte of a name that is not part of valid UTF-8 is kept as the
// unpaired surrogate U+DC80 to U+DCFF and becomes the same byte again in the UTF-8 form.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/objects/Object.h"

class ZvString;
class ZvMutableString;

struct QkRange {
  size_t location = 0;
  size_t length = 0;
  friend bool operator==(const QkRange&, const QkRange&) = default;
};

// The UTF-8 form of UTF-16 text, made when first asked for. Any number of threads may ask.
class Utf8Form {
 public:
  constexpr Utf8Form() = default;
  ~Utf8Form() { Forget(); }
  Utf8Form(const Utf8Form&) = delete;
  Utf8Form& operator=(const Utf8Form&) = delete;

  std::string_view Of(std::u16string_view units) const;
  void Forget();

 private:
  mutable std::atomic<const std::string*> fText = nullptr;
};

class QkString : public ZvObject {
 public:
  static constexpr QkTypeID kTypeID = kQkTypeString;

  size_t length() const { return fLength; }
  bool isEndless() const { return fIsEndless; }
  bool isMutable() const { return fForm == Form::MutableAscii || fForm == Form::MutableWide; }

  // The unit at an index below the length.
  char16_t characterAtIndex(size_t index) const {
    return isAscii() ? static_cast<unsigned char>(asciiText()[index]) : wideText()[index];
  }

  // The storage: exactly one of the two views is there, the other is null. It stays while the
  // string is unchanged. StringText.h has a shorter way to read it.
  bool isAscii() const { return fForm == Form::Ascii || fForm == Form::MutableAscii; }
  const char* asciiText() const {
    return fForm == Form::Ascii ? reinterpret_cast<const char*>(this) + sizeof(QkString)
                                : mutableAscii();
  }
  const char16_t* wideText() const {
    return fForm == Form::Wide ? reinterpret_cast<const char16_t*>(
                                     reinterpret_cast<const char*>(this) + kWideTextOffset)
                               : mutableWide();
  }

  // The UTF-8 form, followed by a NUL. It lives as long as the string is unchanged.
  std::string_view utf8() const {
    return isAscii() ? std::string_view(asciiText(), length()) : wideUtf8();
  }

  std::u16string characters(QkRange range) const;
  void copyCharacters(QkRange range, char16_t* to) const;  // the range lies inside the string
  QkRange fullRange() const { return {0, fLength}; }

  // User-perceived characters: a letter with its accents, an emoji with its parts.
  QkRange rangeOfComposedCharacterAt(size_t index) const;
  size_t composedCharacterCount(QkRange range) const;

  // The text in the 8-bit Roman encoding of old documents; nothing when a character has no place.
  std::optional<std::string> romanText() const;

  TRef<ZvString*> substring(QkRange range) const;  // the range lies inside the string

  // The first place of a literal match inside the range.
  std::optional<size_t> find(const QkString& needle, QkRange range) const;
  bool isEqualToString(const QkString& other) const;
  bool hasPrefix(const QkString& prefix) const;
  bool hasSuffix(const QkString& suffix) const;

  // Path text. Slashes at the end and doubled ones are nothing; a slash at the front is a component
  // of its own. An extension has no dot, and a name that only begins with a dot has none.
  TRef<ZvString*> lastPathComponent() const;
  TRef<ZvString*> deletingLastPathComponent() const;
  TRef<ZvString*> pathExtension() const;
  std::vector<TRef<ZvString*>> pathComponents() const;

  QkTypeID typeID() const override;
  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override;  // 64-bit FNV-1a over the UTF-8 form, up to its first NUL
  std::string description() const override;
  TRef<ZvObject*> copy() const override;
  TRef<ZvObject*> mutableCopy() const override;

 protected:
  enum class Form : uint8_t { Ascii, Wide, MutableAscii, MutableWide };
  constexpr QkString(Lifetime lifetime, Form form, size_t length)
      : ZvObject(lifetime),
        fLength(length),
        fForm(form),
        fIsEndless(lifetime == Lifetime::Endless) {}

  // Where a UTF-16 string has its units: behind the pointer to its UTF-8 form.
  static constexpr size_t kWideTextOffset = 4 * sizeof(void*);

  size_t fLength : 61;
  Form fForm : 2;
  bool fIsEndless : 1;

 private:
  const char* mutableAscii() const;
  const char16_t* mutableWide() const;
  std::string_view wideUtf8() const;
};

class ZvString : public QkString {
 public:
  // Null when the bytes are not valid UTF-8.
  static TRef<ZvString*> withUTF8(std::string_view text);
  // Any bytes, as they stand in file names.
  static TRef<ZvString*> withFileName(std::string_view bytes);
  static TRef<ZvString*> withCharacters(std::u16string_view units);
  // Text in the 8-bit Roman encoding of old documents, in which every byte is a character.
  static TRef<ZvString*> withRomanText(std::string_view bytes);
  static TRef<ZvString*> withPathComponents(const std::vector<TRef<ZvString*>>& components);
  // One text after the other.
  static TRef<ZvString*> joining(std::span<const QkStringRef> parts);
  static ZvString* empty();  // ""_qk

 protected:
  using QkString::QkString;
};

class ZvMutableString final : public ZvString {
 public:
  static TRef<ZvMutableString*> make();
  static TRef<ZvMutableString*> with(QkStringRef text);

  void append(const QkString& text);
  void append(char16_t unit);
  void setCharacters(std::u16string_view units);
  void replace(QkRange range, const QkString& text);

 private:
  friend class QkString;
  ZvMutableString();
  void Widen();    // from bytes to UTF-16, when the first other character comes
  void Changed();  // takes the length over and drops the UTF-8 form

  std::string fAscii;
  std::u16string fWide;
  Utf8Form fUtf8;  // of fWide
};
using QkMutableStringRef = ZvMutableString*;

enum QkCompareOptions : unsigned {
  kQkCompareLiteral = 0,
  kQkCompareCaseInsensitive = 1,
  kQkCompareForcedOrdering = 512,  // strings that differ never compare equal
};

// -1, 0 or 1, by UTF-16 units. No locale and no normalisation.
int QkStringCompare(QkStringRef a, QkStringRef b, unsigned options);
// The same for a range of the first string.
int QkStringCompare(QkStringRef a, QkRange range, QkStringRef b, unsigned options);

// The order of names in stored files: it must never change.
int _QkStringCompareForBrinda(QkStringRef a, QkStringRef b, unsigned options);
int _QkStringCompareForBrinda(std::u16string_view a, std::u16string_view b, unsigned options);

// -- Constant strings: "text"_qk is an endless string of ASCII text, made by the compiler.

template <size_t N>
struct LiteralText {
  char text[N];
  consteval LiteralText(const char (&literal)[N]) {
    for (size_t i = 0; i < N; ++i) {
      if (static_cast<unsigned char>(literal[i]) >= 0x80) throw "constant strings are ASCII";
      text[i] = literal[i];
    }
  }
};

// The text stands where an immutable ASCII string has it: right behind the base class.
template <size_t N>
class LiteralString final : public ZvString {
 public:
  constexpr explicit LiteralString(LiteralText<N> literal)
      : ZvString(Lifetime::Endless, Form::Ascii, N - 1), fText(literal) {}

 private:
  LiteralText<N> fText;
};

namespace detail {
template <LiteralText literal>
inline constinit EndlessObject<LiteralString<sizeof(literal.text)>> gLiteral{literal};
}

template <LiteralText literal>
constexpr ZvString* operator""_qk() {
  return &detail::gLiteral<literal>.value;
}

inline ZvString* ZvString::empty() {
  return ""_qk;
}
