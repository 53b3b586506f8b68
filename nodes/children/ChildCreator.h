// What a client asks for when it makes a new item in a folder (TNode::CreateNewChild).
//
// With a namer, a name that is taken gives way to the next one. The request of a task travels in a
// box of the type RefCountedType::ChildCreator.
#pragma once

#include <memory>
#include <optional>
#include <utility>

#include "foundation/PropertyList.h"
#include "foundation/RefCount.h"
#include "fsaccess/items/UniqueNamer.h"
#include "nodes/NodePtr.h"
#include "platform/objects/Collections.h"

class IHelper;

// The operation that an item is made for, as far as the graph needs it.
class ICreatingOperation {
 public:
  // Whether the folder's provider agrees. It may ask the user.
  virtual bool MayCreateFolder(const TNodePtr& parent, const TString& name) = 0;
  // The operation's own connection. Null when there is no helper.
  virtual IHelper* Helper() = 0;

 protected:
  ~ICreatingOperation() = default;
};

struct TChildCreator {
  enum class Kind { Folder, Alias, Location, Clipping, EmptyFile };

  Kind kind = Kind::Folder;
  TString name{};
  std::optional<TUniqueNamer> uniqueNamer{};
  std::shared_ptr<const PropertyMap> properties{};  // for the new node; may be null

  TNodePtr aliasTarget{};
  uint32_t clippingType = 0;  // the file type
  TRef<QkDictionaryRef> clippingData{};
  TRef<QkURLRef> locationURL{};

  ICreatingOperation* operation = nullptr;  // null outside of one
};

class TCountedChildCreator : public TCounted<TCountedChildCreator> {
 public:
  static TRef<TCountedChildCreator*> Make(TChildCreator request) {
    return TAutoRef<TCountedChildCreator*>(new TCountedChildCreator(std::move(request)));
  }

  const TChildCreator fRequest;

 private:
  friend TCounted;
  explicit TCountedChildCreator(TChildCreator request) : fRequest(std::move(request)) {}
  ~TCountedChildCreator() = default;
};
