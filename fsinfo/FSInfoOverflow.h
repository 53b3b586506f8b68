// What only some records have. A record makes its overflow when it first stores such a value, and
// guards it with its own lock; see TFSInfo::Stored and TFSInfo::Store.
#pragma once

#include <concepts>
#include <cstdint>
#include <memory>
#include <optional>
#include <variant>

#include "foundation/OptionSets.h"
#include "foundation/String.h"
#include "platform/items/URL.h"
#include "platform/objects/Collections.h"

class DruvDevice;
class FyDocumentAttributes;
class QXContainer;
class TFileDescriptor;
class TFileListItem;
class TNWNode;
class TPwItemRecord;
class VyIcon;
class XqSymbol;
class YBItem;
class YBItemCollection;
class YBProviderDomain;
class YqCollaborationHighlight;
class ZvPersonNameComponents;
struct TVersionData;

// What a record needs of the search whose hits it contains.
class INodeQuery {
 public:
  virtual ~INodeQuery() = default;
  virtual int32_t GenerationCount() const = 0;
};

// The totals of everything in a folder, at any depth.
struct TFolderSizeRecord {
  int64_t fLogicalSize = 0;
  int64_t fPhysicalSize = 0;
  int64_t fItemCount = 0;
  int64_t fVisibleItemCount = 0;
  friend bool operator==(const TFolderSizeRecord&, const TFolderSizeRecord&) = default;
};

// -- The parts. A record has one of them at most, by where its item comes from.

struct NetworkPart {
  std::shared_ptr<TNWNode> node;  // a copy of the record has a copy of it
};

struct ListEntryPart {
  std::shared_ptr<TFileListItem> item;  // shared with the record's copies
  TRef<DruvDevice*> device;
  bool deviceIsBusy = false;
  bool deviceIsCancellable = false;
};

struct QueryPart {
  std::shared_ptr<INodeQuery> query;
  TRef<ZvPersonNameComponents*> shareOwner;
  TRef<ZvPersonNameComponents*> lastEditor;
};

struct CloudPart {
  TRef<QkURLRef> libraryURL;  // a library's documents, or the descriptor of those in a backup
  TRef<QkURLRef> mobileDocumentsURL;
  TString promisedName;  // of the item that a placeholder stands for
  TRef<ZvPersonNameComponents*> shareOwner;
  TRef<ZvPersonNameComponents*> lastEditor;
  TRef<QXContainer*> container;
  TString accountIdentifier;
  std::optional<TString> collaborationIdentifier;  // unset until it was read
  TRef<YqCollaborationHighlight*> highlight;
  TRef<YBItemCollection*> libraryCollection;
  TRef<YBItem*> item;
  TRef<FyDocumentAttributes*> originator;
  TRef<YBProviderDomain*> domain;
  VKSablewickFlags state = kCloudUnknown;
  bool isLastModifiedByMe = false;
  bool isTopLevelShared = false;
  bool isReadOnlyShare = false;
  bool isDetachedRoot = false;
};

struct OriginatorPart {
  TRef<FyDocumentAttributes*> originator;
};

struct NoPart {};

struct TFSInfoOverflow {
  // The part, or the overflow itself. Null when the record has another part.
  template <class P>
  P* Find() {
    if constexpr (std::same_as<P, TFSInfoOverflow>) {
      return this;
    } else {
      return std::get_if<P>(&part);
    }
  }

  // The same for writing. The first part that is used stays, but for the originator's, which moves
  // into a cloud part.
  template <class P>
  P* Use() {
    if constexpr (std::same_as<P, CloudPart>) {
      if (const OriginatorPart* const old = Find<OriginatorPart>()) {
        CloudPart cloud;
        cloud.originator = old->originator;
        part = std::move(cloud);
      }
    }
    if constexpr (!std::same_as<P, TFSInfoOverflow>) {
      if (Find<NoPart>()) part = P();
    }
    return Find<P>();
  }

  std::variant<NetworkPart, ListEntryPart, QueryPart, CloudPart, OriginatorPart, NoPart> part =
      NoPart();

  std::shared_ptr<TPwItemRecord> metadata;
  std::shared_ptr<const TVersionData> versions;
  TRef<QkArrayRef> encodedTags;
  TRef<QkArrayRef> appCategories;
  TRef<VyIcon*> vyIcon;
  TRef<XqSymbol*> symbol;
  std::optional<TFolderSizeRecord> folderSize;
  double operationPercentage = 0;
  uint32_t type = 0;                      // of a tag: its label
  uint32_t creator = 0;                   // of a tag: how many items bear it
  std::shared_ptr<TFileDescriptor> file;  // not copied with the record
};
