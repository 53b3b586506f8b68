/*
 * Turns the lines of the glob files into rules and looks file names up in them. The constructor
 * sorts the rules into whole names, plain extensions and other patterns, then ranks each group so
 * that the first match is the best. ruleOfName() tries the groups in that order, and the public
 * lookups of names build on it. Rules that tie keep a list of contenders, which typesOfName()
 * hands out for the contents to decide.
 */
#include "platform/types/MimeGlobs.h"

#include <fnmatch.h>

#include <algorithm>
#include <charconv>
#include <set>
#include <tuple>

#include "platform/types/Type.h"

namespace {

// Also the size of the buffer in Table::find(). Table::add() drops longer texts, so fLongest never
// exceeds it.
constexpr size_t kLongestName = 255;

bool HasWildcard(std::string_view pattern) {
  return pattern.find_first_of("*?[") != pattern.npos;
}

}  // namespace

// A line is "weight:type:pattern", and ":cs" behind it when the case matters.
std::vector<MimeGlobs::Rule> MimeGlobs::Parse(std::span<const std::string> files,
                                              const TypeNamed& typeNamed) {
  std::vector<Rule> rules;
  // Types whose rules in later files are ignored. A file's own entries join only after its last
  // line, so "__NOGLOBS__" spares the rules of the file it stands in.
  std::set<const ZbType*> overridden;
  // A case-sensitive rule is repeated without its flag, for readers that know no flags.
  std::set<std::pair<const ZbType*, std::string_view>> caseSensitive;
  for (size_t file = 0; file < files.size(); ++file) {
    std::vector<const ZbType*> overriding;
    for (std::string_view text = files[file]; !text.empty();) {
      std::string_view line = TakeField(text, '\n');
      const std::string_view weightText = TakeField(line, ':');
      const std::string_view typeName = TakeField(line, ':');
      const std::string_view pattern = TakeField(line, ':');
      int weight = 0;
      if (pattern.empty() ||
          std::from_chars(weightText.begin(), weightText.end(), weight).ec != std::errc())
        continue;
      ZbType* const type = typeNamed(typeName);
      // After "50:text/x-c++src:*.C:cs", the same line without the flag is skipped here. It would
      // otherwise become "*.c" and claim C sources as well. This relies on the flagged line coming
      // first.
      if (!type || overridden.contains(type) || caseSensitive.contains({type, pattern})) continue;

      if (pattern == "__NOGLOBS__") {
        overriding.push_back(type);
      } else if (TakeField(line, ':').find("cs") != line.npos) {
        caseSensitive.emplace(type, pattern);
        rules.push_back({std::string(pattern), type, weight, /*isCaseSensitive=*/true, file});
      } else {
        rules.push_back({AsciiLower(pattern), type, weight, /*isCaseSensitive=*/false, file});
      }
    }
    overridden.insert(overriding.begin(), overriding.end());
  }
  return rules;
}

MimeGlobs::MimeGlobs(std::span<const std::string> files, const TypeNamed& typeNamed) {
  for (Rule& rule : Parse(files, typeNamed)) {
    if (!HasWildcard(rule.text)) {
      fNames.add(std::move(rule));
    } else if (rule.text.starts_with("*.") && !HasWildcard(rule.text.substr(2))) {
      // Leaves the text after the first dot, so "*.tar.gz" is stored as "tar.gz", the form in
      // which ruleOfName() looks it up.
      rule.text.erase(0, 2);
      fExtensions.add(std::move(rule));
    } else {
      fPatterns.push_back(std::move(rule));
    }
  }
  fNames.rank();
  fExtensions.rank();
  // The heavier pattern goes first, then the longer one. Those still equal keep the order of the
  // files, because the sort is stable.
  std::ranges::stable_sort(fPatterns, std::greater(), [](const Rule& rule) {
    return std::pair(rule.weight, rule.text.size());
  });
}

ZbType* MimeGlobs::typeOfName(std::string_view name) const {
  const Rule* const rule = ruleOfName(name);
  return rule ? rule->type : nullptr;
}

ZbType* MimeGlobs::typeOfExtension(std::string_view extension) const {
  const Rule* const rule = fExtensions.find(extension);
  return rule ? rule->type : nullptr;
}

std::span<ZbType* const> MimeGlobs::typesOfName(std::string_view name) const {
  const Rule* const rule = ruleOfName(name);
  if (!rule) return {};
  // The span points at the rule's own field, so it is valid only as long as these rules are.
  if (rule->contenders.empty()) return {&rule->type, 1};
  return rule->contenders;
}

const MimeGlobs::Rule* MimeGlobs::ruleOfName(std::string_view name) const {
  if (const Rule* const rule = fNames.find(name)) return rule;

  // No extension is longer than longest(), so the search for dots starts near the end. With a
  // longest of 6, "archive.tar.gz" is searched from position 7, which tries "tar.gz" first and
  // then "gz".
  const size_t tail = std::min(name.size(), fExtensions.longest() + 1);
  for (size_t dot = name.find('.', name.size() - tail); dot != name.npos;
       dot = name.find('.', dot + 1)) {
    if (const Rule* const rule = fExtensions.find(name.substr(dot + 1))) return rule;
  }

  // fnmatch() needs strings that end in a zero byte, which a string_view does not promise.
  const std::string exact(name);
  const std::string lower = AsciiLower(name);
  for (const Rule& rule : fPatterns) {
    const std::string& subject = rule.isCaseSensitive ? exact : lower;
    if (fnmatch(rule.text.c_str(), subject.c_str(), 0) == 0) return &rule;
  }
  return nullptr;
}

void MimeGlobs::Table::add(Rule rule) {
  if (rule.text.size() > kLongestName) return;
  fLongest = std::max(fLongest, rule.text.size());
  // The key is in lower case even for case-sensitive rules, so "C" and "c" share a list and find()
  // tells them apart.
  fRules[AsciiLower(rule.text)].push_back(std::move(rule));
}

// Where several types claim a text with the same weight, the one that covers most of the others is
// least often wrong: "*.json" is JSON, not a JSON schema.
void MimeGlobs::Table::rank() {
  for (auto& entry : fRules) {
    if (entry.second.size() == 1) continue;
    // A copy, because the sort moves the rules about while the covered ones are being counted.
    const std::vector<Rule> rivals = entry.second;
    std::ranges::stable_sort(entry.second, std::greater(), [&](const Rule& rule) {
      const auto covered = std::ranges::count_if(
          rivals, [&](const Rule& rival) { return rival.type->conformsToType(rule.type); });
      // Case-sensitive rules come first so that find() meets an exact match before a general one.
      // The file's number is negated because larger values sort first but earlier files win.
      return std::tuple(rule.isCaseSensitive, rule.weight, -static_cast<int>(rule.file), covered);
    });

    for (Rule& rule : entry.second) {
      for (const Rule& rival : entry.second) {
        // Only rules equal in all of this are rivals; a greater weight or an earlier file has
        // already decided.
        if (std::tie(rival.text, rival.isCaseSensitive, rival.weight, rival.file) ==
            std::tie(rule.text, rule.isCaseSensitive, rule.weight, rule.file))
          rule.contenders.push_back(rival.type);
      }
      const auto isCovered = [&](const ZbType* type) { return type->conformsToType(rule.type); };
      // When all contenders conform to this type, it is right for each of them, and the contents
      // need not be asked.
      if (std::ranges::all_of(rule.contenders, isCovered)) rule.contenders.clear();
    }
  }
}

const MimeGlobs::Rule* MimeGlobs::Table::find(std::string_view text) const {
  // Must come before the copy, which would otherwise run past the end of `lower`.
  if (text.size() > fLongest) return nullptr;
  char lower[kLongestName];
  std::ranges::transform(text, lower, [](char letter) { return AsciiLower(letter); });
  const auto found = fRules.find(std::string_view(lower, text.size()));
  if (found == fRules.end()) return nullptr;
  for (const Rule& rule : found->second) {
    // A rule without the flag matches at once, since the keys were equal. A case-sensitive "C" is
    // passed over when the text is "c".
    if (!rule.isCaseSensitive || rule.text == text) return &rule;
  }
  return nullptr;
}
