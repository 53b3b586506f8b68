// Which type the first bytes of a file tell: the "magic" files of the shared MIME database. Any
// thread may look contents up.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class ZbType;

class MimeMagic {
 public:
  using TypeNamed = std::function<ZbType*(std::string_view)>;

  MimeMagic() = default;
  // The contents of the files, the one that overrides the others first. What cannot be understood
  // in them is passed over.
  MimeMagic(std::span<const std::string> files, const TypeNamed& typeNamed);

  // How many bytes of a file the rules look at.
  size_t extent() const { return fExtent; }
  // Null when no rule matches.
  ZbType* typeOfContents(std::string_view start) const;

 private:
  struct Test {
    uint32_t depth = 0;  // a test counts only when the last one of lesser depth has passed
    uint32_t offset = 0;
    uint32_t range = 1;  // at how many offsets from there the value may stand
    std::string value;
    std::string mask;  // empty, or as long as the value

    bool passes(std::string_view contents) const;
  };
  struct Rule {
    uint32_t priority = 0;
    ZbType* type = nullptr;
    std::vector<Test> tests;

    bool matches(std::string_view contents) const;
  };

  static bool TakeTest(std::string_view& text, Test& test);
  static std::vector<Rule> Parse(std::string_view text, const TypeNamed& typeNamed);

  std::vector<Rule> fRules;  // the highest priority first
  size_t fExtent = 0;
};
