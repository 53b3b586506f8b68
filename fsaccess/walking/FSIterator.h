// TFSIterator walks the items of one folder and fills a file information record for each.
//
// It answers 0 for an item and -1417 at the end. Items that cannot be read are passed over, and so
// are sockets, pipes and devices; a folder that cannot be read is an error and never seems empty.
// One thread at a time.
#pragma once

#include <cstdint>
#include <vector>

#include "foundation/String.h"
#include "platform/items/URLEnumerator.h"

// Whether a record also fetches what the launch service knows of an item.
enum class XjProperties : int32_t { Fetch = 0, Skip = 1 };

// What the iterator needs of a file information record.
class IChildRecord {
 public:
  virtual ~IChildRecord() = default;
  // Binds the record to the item, and fetches. Returns a status.
  virtual int32_t InitializeAsChild(QkURLRef url, XjProperties properties) = 0;
  // A container, a regular file or a symbolic link.
  virtual bool IsOrdinaryItem() const = 0;
};

class TFSIterator {
 public:
  TFSIterator(QkURLRef folder, QkArrayRef keys, XjProperties properties, bool logFailures)
      : fFolder(folder), fKeys(keys), fProperties(properties), fLogFailures(logFailures) {}

  int32_t Reset();  // begins anew; the first step does it by itself
  // The same, for a walk that passes over the items of which the caller knows enough.
  int32_t ResetWithout(const FolderListing::Test& isKnown);
  int32_t First(IChildRecord& record);
  int32_t Next(IChildRecord& record);
  // One step to an item of any kind; -8062 when it gave nothing.
  int32_t NextRaw(IChildRecord& record);

  // For a caller that fills many records at once: the URLs of all items that are left, which know
  // the values of the keys. Whoever cannot fill a record from one tells PassOver. 0 at the end.
  int32_t ReadURLs(std::vector<TRef<ZvURL*>>& urls);
  void PassOver(QkURLRef url, int32_t status);

  // The items passed over so far for another reason than that they are gone.
  const std::vector<TString>& UnreadNames() const { return fUnreadNames; }
  // Whether a name led nowhere by the time it was read. Its item may have another name now.
  bool HasMissedItems() const { return fHasMissedItems; }

 private:
  int32_t NextURL(TRef<ZvURL*>& url);  // -8062 for an item that cannot be read
  void NoteUnread(QkURLRef url, int32_t status);

  const TRef<QkURLRef> fFolder;
  const ResourceKeySet fKeys;
  const XjProperties fProperties;
  const bool fLogFailures;
  TRef<QkURLEnumeratorRef> fEnumerator;
  std::vector<TString> fUnreadNames;
  bool fHasMissedItems = false;
};
