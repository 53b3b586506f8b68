// The older way to read a clipping: an iterator over its types, which the client drives through the
// functions in it.
#include <cstddef>
#include <cstring>
#include <vector>

#include "api/Entry.h"
#include "tamsket/Legacy.h"

static_assert(sizeof(TypedDataIterator) == 40);
static_assert(offsetof(TypedDataIterator, fileType) == 8);
static_assert(offsetof(TypedDataIterator, first) == 16);
static_assert(sizeof(TypedDataRecord) == 16 && offsetof(TypedDataRecord, data) == 8);

namespace {

struct Flavor {
  uint32_t type;
  TRef<QkDataRef> data;
};

struct State {
  std::vector<Flavor> flavors;
  size_t next = 0;
};

// Once, since a step must not depend on how many there are.
std::vector<Flavor> FlavorsIn(QkDictionaryRef clipping) {
  std::vector<Flavor> flavors;
  for (const auto& [key, value] : *clipping) {
    const auto type = qk_cast<QkDataRef>(key.get());
    Flavor& flavor = flavors.emplace_back(Flavor{0, qk_cast<QkDataRef>(value.get())});
    std::memcpy(&flavor.type, type->bytes().data(), sizeof flavor.type);
  }
  return flavors;
}

bool Next(TypedDataIterator* iterator, TypedDataRecord* record) {
  auto* const state = iterator ? static_cast<State*>(iterator->state) : nullptr;
  if (!state || !record || state->next == state->flavors.size()) return false;
  return Entry([&] {
    const Flavor& flavor = state->flavors[state->next];
    if (auto* const data = obix_cast<ZvMutableData>(record->data)) {
      const auto bytes = flavor.data->bytes();
      data->mutableBytes().assign(bytes.begin(), bytes.end());
    }
    record->type = flavor.type;
    ++state->next;
    return true;
  });
}

bool First(TypedDataIterator* iterator, TypedDataRecord* record) {
  if (iterator && iterator->state) static_cast<State*>(iterator->state)->next = 0;
  return Next(iterator, record);
}

void Dispose(TypedDataIterator* iterator) {
  if (iterator) delete static_cast<State*>(std::exchange(iterator->state, nullptr));
}

}  // namespace

VKStatus GetNodeDataAsClipping(NodeRef node, TypedDataIterator* iterator) {
  if (iterator) *iterator = {nullptr, 0, First, Next, Dispose};
  return Entry([&] {
    const TNode* const asked = Valid(node);
    if (!asked) return kStatusNoItem;
    if (!iterator || asked->IsVirtual() ||
        !(TNode::IsDeferredForSymlink(asked, &TFSInfo::IsClipping) ||
          TNode::IsDeferredForSymlink(asked, &TFSInfo::IsLocation)))
      return kStatusNotClipping;

    const TFSInfo::Ptr record = asked->GetFSInfo();
    TRef<QkDictionaryRef> clipping;
    record->CopyClippingDataFromFile(clipping);
    auto state = std::make_unique<State>();
    if (clipping) state->flavors = FlavorsIn(clipping.get());
    iterator->fileType = record->GetType();
    iterator->state = state.release();
    return kStatusOK;
  });
}
