// What the reader of a copy hands to the writer, one after the other.
//
//   Folder        what follows is in it, up to its EndOfFolder
//   File          anything else. With ItemRoad::Spans its data follows, in spans
//   Span          the last one of a file is marked
//   FailedFile    in place of the rest of the spans
//   FailedFolder  in place of its EndOfFolder, when it could not be listed
//   EndOfRecord   everything was there
//   EndOfCopy     nothing more comes
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "copyengine/EarlierCopies.h"
#include "copyengine/NewItem.h"
#include "copyengine/Resolution.h"

class TCopyQueue;

enum class CopyItemType : uint8_t {
  File,
  Folder,
  EndOfFolder,
  EndOfRecord,
  EndOfCopy,
  FailedFile,
  FailedFolder,
  Span,
};

// How the data of a file gets across.
enum class DataRoad : uint8_t {
  None,        // there is none, or it is not copied
  Contents,    // with the item
  FromSource,  // the writer takes it from the open source, best without moving it at all
  Spans,       // between volumes one thread reads while the other writes
};

// Data on its way from the reader to the writer.
struct CopySpan {
  uint64_t offset = 0;
  bool isLast = false;
  std::vector<uint8_t> bytes;

  // A queue has few spans, and gets each back when nobody needs it any more.
  struct Return {
    TCopyQueue* queue = nullptr;
    void operator()(CopySpan* span) const;
  };
  using Ptr = std::unique_ptr<CopySpan, Return>;
};

struct TCopyItem {
  explicit TCopyItem(CopyItemType itsType) : type(itsType) {}

  CopyItemType type;

  // -- Of files and folders
  SourceItem::Ptr source;
  Resolution resolution = Resolution::Regular;
  DataRoad road = DataRoad::None;
  NewItem::Existing existing = NewItem::Existing::Refuse;
  bool keepsMetadata = false;                 // of a folder that the copy only adds to
  std::optional<EarlierCopies::Copy> there;   // that a merge has found, for HardLink
  _PreProcOperationKind wish = kPreProcCopy;  // the client's, and what it is about
  TQkURLInfo::Ptr given;
  TQkURLInfo::Ptr version;

  // Whether the client has something in the item's place, so that its data is not needed.
  bool IsClients() const { return given && (wish == kPreProcLink || wish == kPreProcMove); }

  // -- Of spans
  CopySpan::Ptr span;
};
