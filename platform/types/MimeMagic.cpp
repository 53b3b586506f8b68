/*
 * Reads the binary magic files of the MIME database and finds the type whose tests match the first
 * bytes of a file. Parse() turns each file into rules, and the constructor drops overridden ones,
 * sorts the rest by priority and works out how many bytes the tests need. typeOfContents() returns
 * the type of the first rule that matches. Values are raw bytes that may contain newlines, so
 * tests are read by their lengths and not line by line.
 */
#include "platform/types/MimeMagic.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <set>

#include "platform/formats/PlainText.h"

namespace {

// The length is given because the text contains a zero byte, where a plain literal would end: 10
// letters and signs, the zero and the newline.
constexpr std::string_view kSignature("MIME-Magic\0\n", 12);
constexpr std::string_view kOverride = "__NOMAGIC__";
// The usual database looks at 19 KB. No other makes us read more than this of every file.
constexpr uint64_t kLargestExtent = 64 * 1024;

bool Take(std::string_view& text, char sign) {
  if (!text.starts_with(sign)) return false;
  text.remove_prefix(1);
  return true;
}

bool TakeNumber(std::string_view& text, uint32_t& number) {
  // Without digits nothing is consumed and `number` keeps its value, which lets callers leave a
  // number out.
  const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
  text.remove_prefix(end - text.begin());
  return error == std::errc();
}

bool TakeBytes(std::string_view& text, size_t count, std::string& bytes) {
  if (text.size() < count) return false;
  bytes = text.substr(0, count);
  text.remove_prefix(count);
  return true;
}

// Words are stored with their high byte first, and stand in files in the machine's order.
void ToMachineOrder(std::string& bytes, size_t wordSize) {
  // On a little-endian machine with a word size of 2, the bytes 12 34 become 34 12. Bytes after
  // the last full word stay as they are.
  if (std::endian::native == std::endian::big || wordSize < 2) return;
  for (size_t word = 0; word + wordSize <= bytes.size(); word += wordSize)
    std::reverse(bytes.data() + word, bytes.data() + word + wordSize);
}

}  // namespace

// [depth] ">" offset "=" length value ["&" mask] ["~" word size] ["+" range] "\n"
bool MimeMagic::TakeTest(std::string_view& text, Test& test) {
  // The result is ignored because the depth may be missing.
  TakeNumber(text, test.depth);
  std::string length;
  if (!Take(text, '>') || !TakeNumber(text, test.offset) || !Take(text, '=') ||
      !TakeBytes(text, 2, length))
    return false;
  // The high byte comes first, so 01 02 means 258. The casts keep bytes above 0x7F from turning
  // negative.
  const size_t size = static_cast<uint8_t>(length[0]) << 8 | static_cast<uint8_t>(length[1]);
  uint32_t wordSize = 1;
  if (!TakeBytes(text, size, test.value)) return false;
  // The mask has no length of its own. It is as long as the value, which Test::passes() relies on.
  if (Take(text, '&') && !TakeBytes(text, size, test.mask)) return false;
  if (Take(text, '~') && !TakeNumber(text, wordSize)) return false;
  if (Take(text, '+') && !TakeNumber(text, test.range)) return false;
  // Done only now because the word size stands behind the value and the mask.
  ToMachineOrder(test.value, wordSize);
  ToMachineOrder(test.mask, wordSize);
  return Take(text, '\n');
}

std::vector<MimeMagic::Rule> MimeMagic::Parse(std::string_view text, const TypeNamed& typeNamed) {
  std::vector<Rule> rules;
  if (!text.starts_with(kSignature)) return rules;
  text.remove_prefix(kSignature.size());
  while (!text.empty()) {
    if (Take(text, '[')) {  // "[priority:type]"
      std::string_view line = TakeField(text, '\n');
      Rule& rule = rules.emplace_back();
      // If the header is damaged the type stays null. The rule still collects the tests that
      // follow, so they do not end up in the rule before it, and is erased at the end.
      if (TakeNumber(line, rule.priority) && Take(line, ':'))
        rule.type = typeNamed(TakeField(line, ']'));
    } else if (Test test; TakeTest(text, test)) {
      if (!rules.empty()) rules.back().tests.push_back(std::move(test));
    } else {
      // Without this test the rule could match what it should not.
      if (!rules.empty()) rules.back().type = nullptr;
      // Skips to the next line, which also makes sure that the loop moves on.
      TakeField(text, '\n');
    }
  }
  std::erase_if(rules, [](const Rule& rule) { return !rule.type; });
  return rules;
}

MimeMagic::MimeMagic(std::span<const std::string> files, const TypeNamed& typeNamed) {
  std::set<const ZbType*> overridden;
  for (const std::string& file : files) {
    std::vector<const ZbType*> overriding;
    for (Rule& rule : Parse(file, typeNamed)) {
      // The marker is removed because it is no real test. A rule left without tests stays in the
      // list but matches nothing.
      if (std::erase_if(rule.tests, [](const Test& test) { return test.value == kOverride; }))
        overriding.push_back(rule.type);
      if (!overridden.contains(rule.type)) fRules.push_back(std::move(rule));
    }
    // Added after the whole file, so that a file overrides later ones but not itself.
    overridden.insert(overriding.begin(), overriding.end());
  }
  std::ranges::stable_sort(fRules, std::greater(), &Rule::priority);

  for (const Rule& rule : fRules) {
    for (const Test& test : rule.tests) {
      // Computed in 64 bits, as the sum of two 32-bit numbers and a size could wrap round and give
      // too small an extent.
      const uint64_t end = uint64_t{test.offset} + test.range + test.value.size();
      fExtent = std::max<size_t>(fExtent, std::min(end, kLargestExtent));
    }
  }
}

ZbType* MimeMagic::typeOfContents(std::string_view start) const {
  for (const Rule& rule : fRules) {
    if (rule.matches(start)) return rule.type;
  }
  return nullptr;
}

// The tests are a tree, written out from its roots. One way down to a leaf must pass.
bool MimeMagic::Rule::matches(std::string_view contents) const {
  // The greatest depth that may be tried now. With depths 0, 1, 1, 0, a failed first test leaves
  // this at 0, so both children are skipped and the last root is tried. If the first passes, this
  // becomes 1 and either child may complete the match.
  uint32_t reached = 0;
  for (size_t i = 0; i < tests.size(); ++i) {
    const Test& test = tests[i];
    if (test.depth > reached) continue;
    // Going back to a shallower test closes the deeper levels, so children of an earlier branch
    // cannot count for this one.
    reached = test.depth;
    if (!test.passes(contents)) continue;
    // A test is a leaf when the next one is not deeper, or when there is none.
    if (i + 1 == tests.size() || tests[i + 1].depth <= test.depth) return true;
    ++reached;
  }
  return false;
}

bool MimeMagic::Test::passes(std::string_view contents) const {
  // An offset past the end would make substr() throw, and a range of 0 would wrap round when 1 is
  // taken off.
  if (offset > contents.size() || range == 0) return false;
  // `range` counts the places where the value may start: a value of 4 bytes with a range of 3
  // needs 6 bytes. Near the end of the contents the window is cut short.
  const std::string_view window = contents.substr(offset, size_t{range} - 1 + value.size());
  if (mask.empty()) return window.find(value) != window.npos;

  // The XOR leaves the bits that differ, and the mask keeps those that count. With value 0x40 and
  // mask 0xF0, the byte 0x4A matches.
  for (size_t start = 0; start + value.size() <= window.size(); ++start) {
    size_t same = 0;
    while (same < value.size() && ((window[start + same] ^ value[same]) & mask[same]) == 0) ++same;
    if (same == value.size()) return true;
  }
  return false;
}
