// Which type a file name tells: the "globs2" files of the shared MIME database.
//
// A whole name ("Makefile") goes before an extension, a longer extension ("tar.gz") before a
// shorter one, and other patterns ("*.so.[0-9]*") come last. Any thread may look names up.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/formats/PlainText.h"

class ZbType;

class MimeGlobs {
 public:
  using TypeNamed = std::function<ZbType*(std::string_view)>;

  MimeGlobs() = default;
  // The contents of the files, the one that overrides the others first.
  MimeGlobs(std::span<const std::string> files, const TypeNamed& typeNamed);

  // The likeliest type; null when no rule matches.
  ZbType* typeOfName(std::string_view name) const;
  ZbType* typeOfExtension(std::string_view extension) const;
  // More than one, the likeliest first, when unrelated types have an equal claim: "*.otf" is a font
  // or a formula template. Only the contents can then decide.
  std::span<ZbType* const> typesOfName(std::string_view name) const;

 private:
  struct Rule {
    std::string text;  // in lower case, unless the case matters
    ZbType* type = nullptr;
    int weight = 0;
    bool isCaseSensitive = false;
    size_t file = 0;
    std::vector<ZbType*> contenders = {};  // with `type`; empty when the rule decides alone
  };

  // Rules whose text is compared as it stands.
  class Table {
   public:
    void add(Rule rule);
    void rank();
    const Rule* find(std::string_view text) const;
    size_t longest() const { return fLongest; }

   private:
    TextMap<std::vector<Rule>> fRules;  // by the text in lower case; the best rule first
    size_t fLongest = 0;
  };

  static std::vector<Rule> Parse(std::span<const std::string> files, const TypeNamed& typeNamed);
  const Rule* ruleOfName(std::string_view name) const;

  Table fNames;
  Table fExtensions;
  std::vector<Rule> fPatterns;  // the best one first
};
