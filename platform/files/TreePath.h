// Where a walk stands inside a tree: "" at the top, "/a/b" two levels below it.
#pragma once

#include <cstddef>
#include <string>

class TreePath {
 public:
  // Walks that recurse refuse what lies deeper (ENAMETOOLONG), or they would overflow the stack.
  static constexpr size_t kDeepestLevel = 4096;

  const std::string& text() const { return fText; }
  bool isTooDeep() const { return fLevel > kDeepestLevel; }

  // Stands at an item of the current folder for as long as it lives.
  class Step {
   public:
    Step(TreePath& path, const std::string& name) : fPath(path), fLength(path.fText.size()) {
      fPath.fText.append(1, '/').append(name);
      ++fPath.fLevel;
    }
    ~Step() {
      fPath.fText.resize(fLength);
      --fPath.fLevel;
    }
    Step(const Step&) = delete;
    Step& operator=(const Step&) = delete;

   private:
    TreePath& fPath;
    const size_t fLength;
  };

 private:
  std::string fText;
  size_t fLevel = 0;
};
