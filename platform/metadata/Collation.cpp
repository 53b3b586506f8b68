#include "platform/metadata/Collation.h"

#include <unicode/normalizer2.h>
#include <unicode/unistr.h>

#include "platform/objects/Unicode.h"

namespace {

icu::UnicodeString Decomposed(const icu::UnicodeString& text) {
  UErrorCode error = U_ZERO_ERROR;
  const icu::Normalizer2* const normalizer = icu::Normalizer2::getNFDInstance(error);
  if (U_FAILURE(error)) return text;
  const icu::UnicodeString decomposed = normalizer->normalize(text, error);
  return U_SUCCESS(error) ? decomposed : text;
}

// The accents of the Latin, Greek and Cyrillic scripts. The combining marks of other scripts are
// vowels or voicing marks, and without them different words would become one tag.
bool IsDiacritic(char16_t unit) {
  return unit >= 0x0300 && unit <= 0x036F;
}

}  // namespace

TRef<ZvData*> _PwStringCopyCollationData(QkStringRef text, unsigned options) {
  if (!text) return nullptr;
  const std::u16string original = text->characters(text->fullRange());
  icu::UnicodeString folded =
      Decomposed(icu::UnicodeString(original.data(), static_cast<int32_t>(original.size())));
  if (options & kPwCollationIgnoresCase) folded = Decomposed(folded.foldCase());

  std::u16string units(folded.getBuffer(), static_cast<size_t>(folded.length()));
  if (options & kPwCollationIgnoresDiacritics) std::erase_if(units, IsDiacritic);
  const std::string key = EncodeUtf8(units);
  return ZvData::with(std::vector<uint8_t>(key.begin(), key.end()));
}
