/*
 * Turns messages into bytes and back. First come the kind in one byte and the number in eight,
 * then, up to the end, each value as its key, the index of its type in the variant and its
 * content. Writer and Reader choose their overload by the type that std::visit hands them, so for
 * each type the two must agree. The index travels too, so both processes need the same order of
 * types in Value.
 */
#include "platform/ipc/VrelMessage.h"

#include <concepts>
#include <cstring>

namespace {

// Both processes run on one machine, so numbers stand as they are in memory.
class Writer {
 public:
  template <class T>
  requires std::is_arithmetic_v<T>
  void put(T number) { fBytes.append(reinterpret_cast<const char*>(&number), sizeof(number)); }
  // The length goes first, in four bytes: "ab" takes six.
  void put(std::string_view text) {
    put(static_cast<uint32_t>(text.size()));
    fBytes.append(text);
  }
  void put(const VrelData& data) {
    put(std::string_view(reinterpret_cast<const char*>(data.data()), data.size()));
  }
  // The number of entries, then each with its own length: {{}, {2}} takes 4 + 4 + 5 = 13 bytes.
  void put(const VrelList& list) {
    put(static_cast<uint32_t>(list.size()));
    for (const VrelData& each : list) put(each);
  }

  std::string take() { return std::move(fBytes); }

 private:
  std::string fBytes;
};

// The bytes come from another process. After the first that do not fit, everything reads as empty.
class Reader {
 public:
  // Keeps a view only, so the bytes must outlive the reader.
  explicit Reader(std::string_view bytes) : fBytes(bytes) {}

  bool isAtEnd() const { return fBytes.empty(); }
  bool isGood() const { return fIsGood; }
  void fail() {
    fIsGood = false;
    // With nothing left, isAtEnd() turns true and ends the loop in decode().
    fBytes = {};
  }

  template <class T>
  requires std::is_arithmetic_v<T>
  void get(T& number) {
    // When too few bytes are left, the number stays as it was, which is why callers set it to 0
    // first.
    const std::string_view bytes = take(sizeof(number));
    if (!bytes.empty()) std::memcpy(&number, bytes.data(), sizeof(number));
  }
  void get(bool& value) {
    // Read as a number, because a bool may not hold a byte other than 0 or 1. Whatever is not 0 is
    // true.
    uint8_t byte = 0;
    get(byte);
    value = byte != 0;
  }
  void get(std::string& text) { text = takeCounted(); }
  void get(VrelData& data) {
    const std::string_view bytes = takeCounted();
    data.assign(bytes.begin(), bytes.end());
  }
  void get(VrelList& list) {
    uint32_t count = 0;
    // The list grows entry by entry and nothing is reserved for the count. A count of four billion
    // with no bytes behind it ends at the first entry that cannot be read.
    for (get(count); count > 0 && fIsGood; --count) get(list.emplace_back());
  }

 private:
  std::string_view takeCounted() {
    uint32_t size = 0;
    get(size);
    return take(size);
  }
  std::string_view take(size_t size) {
    if (size > fBytes.size()) {
      fail();
      return {};
    }
    const std::string_view taken = fBytes.substr(0, size);
    fBytes.remove_prefix(size);
    return taken;
  }

  std::string_view fBytes;
  bool fIsGood = true;
};

// A variant whose alternative with that index holds its default.
template <class Variant, size_t index = 0>
Variant Alternative(size_t wanted) {
  // The index is known only at run time, but the variant needs it as a constant, so each step
  // tries one: 2 passes 0 and 1 and stops at the third type. An index past the end would give the
  // last type; decode() refuses it before.
  if constexpr (index + 1 < std::variant_size_v<Variant>) {
    if (wanted != index) return Alternative<Variant, index + 1>(wanted);
  }
  return Variant(std::in_place_index<index>);
}

}  // namespace

VrelMessage& VrelMessage::setAll(const VrelMessage& other) {
  // Where both have a key, the other's value wins. Kind and number stay.
  for (const auto& [key, value] : other.fValues) fValues.insert_or_assign(key, value);
  return *this;
}

VrelMessage VrelMessage::reply() const {
  VrelMessage reply;
  reply.fKind = Kind::Reply;
  reply.fNumber = fNumber;
  return reply;
}

std::string VrelMessage::encoded() const {
  Writer writer;
  writer.put(static_cast<uint8_t>(fKind));
  writer.put(fNumber);
  for (const auto& [key, value] : fValues) {
    writer.put(key);
    writer.put(static_cast<uint8_t>(value.index()));
    std::visit([&](const auto& held) { writer.put(held); }, value);
  }
  return writer.take();
}

std::optional<VrelMessage> VrelMessage::decode(std::string_view bytes) {
  Reader reader(bytes);
  VrelMessage message;
  uint8_t kind = 0;
  reader.get(kind);
  reader.get(message.fNumber);
  // If the head is cut short, kind may still be 0 and pass here; the loop is then skipped and
  // isGood() refuses the message.
  if (kind > static_cast<uint8_t>(Kind::Reply)) return std::nullopt;
  message.fKind = static_cast<Kind>(kind);
  while (!reader.isAtEnd()) {
    std::string key;
    uint8_t type = 0;
    reader.get(key);
    reader.get(type);
    if (type >= std::variant_size_v<Value>) return std::nullopt;
    Value value = Alternative<Value>(type);
    std::visit([&](auto& held) { reader.get(held); }, value);
    // When a key comes twice, the later value stays. A value cut short gets in too, but the
    // message is then refused below.
    message.fValues.insert_or_assign(std::move(key), std::move(value));
  }
  return reader.isGood() ? std::optional(std::move(message)) : std::nullopt;
}
