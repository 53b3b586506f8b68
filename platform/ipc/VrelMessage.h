// A message between two processes of this system: values under keys.
//
//   constexpr VrelKey<std::string> kSourcePath{"sourcePath"};
//   message.set(kSourcePath, path);
//
// A key says of which kind its value is. Text is bytes: names of files need not be UTF-8.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <variant>
#include <vector>

using VrelData = std::vector<uint8_t>;
using VrelList = std::vector<VrelData>;

template <class T>
struct VrelKey {
  const char* name;
};

class VrelMessage {
 public:
  template <class T>
  VrelMessage& set(VrelKey<T> key, std::type_identity_t<T> value) {
    fValues.insert_or_assign(key.name, std::move(value));
    return *this;
  }
  template <class T>
  bool has(VrelKey<T> key) const {
    const auto found = fValues.find(key.name);
    return found != fValues.end() && std::holds_alternative<T>(found->second);
  }
  // What is missing, or of another kind, is false, 0 or empty.
  template <class T>
  T get(VrelKey<T> key) const {
    return has(key) ? std::get<T>(fValues.find(key.name)->second) : T();
  }

  VrelMessage& setAll(const VrelMessage& other);

  // An answer to this message, to be sent over the connection that it came from.
  VrelMessage reply() const;
  bool isQuestion() const { return fKind == Kind::Question; }  // whether anybody waits for one

 private:
  friend class VrelConnection;
  using Value = std::variant<bool, int64_t, uint64_t, double, std::string, VrelData, VrelList>;

  enum class Kind : uint8_t { Plain, Question, Reply };

  std::string encoded() const;
  // Nothing when the bytes are no message.
  static std::optional<VrelMessage> decode(std::string_view bytes);

  Kind fKind = Kind::Plain;
  uint64_t fNumber = 0;  // of the question, and of the reply to it
  std::map<std::string, Value, std::less<>> fValues;
};
