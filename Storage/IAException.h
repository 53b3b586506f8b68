// How the storage engine fails: every check that does not hold throws an IAException, and whoever
// made the storage discards it. The engine itself catches nothing, and its callers let nothing
// out of this folder.
#pragma once

#include <cstdint>
#include <exception>
#include <source_location>

// Holds its texts itself, so that running out of memory can be reported too.
class IAException final : public std::exception {
 public:
  explicit IAException(const char* message, const char* location = "", int32_t code = 0);

  const char* what() const noexcept override { return fMessage; }
  const char* GetLocation() const { return fLocation; }
  int32_t GetCode() const { return fCode; }

 private:
  char fMessage[250];
  char fLocation[50];
  int32_t fCode;
};

[[noreturn]] void _IAAssertionFunc(const char* file, unsigned line, const char* message,
                                   uint32_t code);

// Throws unless the condition holds. The code says what kind of thing is wrong, as in "QSBI"_4cc.
inline void IAAssert(bool condition, const char* message, uint32_t code,
                     std::source_location where = std::source_location::current()) {
  if (!condition) [[unlikely]]
    _IAAssertionFunc(where.file_name(), where.line(), message, code);
}
