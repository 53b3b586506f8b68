// Asks the file providers for their items. Any thread may call.
//
// A completion runs exactly once, inline or on any thread, and at the latest when the limit has
// passed. Outside every storage path a fetch answers neither item nor error, inline. After a
// time-out the fetches of that domain fail at once, for 30 seconds or until its source next
// answers: a thousand children of a silent provider then cost one limit.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <vector>

#include "platform/sources/ItemCollection.h"
#include "platform/sources/ProviderDomain.h"
#include "platform/sources/ProviderItem.h"
#include "platform/sources/Replies.h"

class YBItemManager {
 public:
  using Limit = std::chrono::nanoseconds;
  using ItemCompletion = std::function<void(TRef<YBItem*> item, TRef<QkErrorRef> error)>;
  using URLCompletion = std::function<void(TRef<ZvURL*> url, TRef<QkErrorRef> error)>;

  // Null when there are no file providers.
  static YBItemManager* defaultManager();

  void fetchItemForURL(QkURLRef url, ItemCompletion completion, Limit limit = gSourceTimeLimit);
  void fetchItemForItemID(const tamsket::ItemID& id, ItemCompletion completion,
                          Limit limit = gSourceTimeLimit);
  void fetchRootItemForProviderDomain(const YBProviderDomain& domain, ItemCompletion completion,
                                      Limit limit = gSourceTimeLimit);
  void fetchURLForItem(const YBItem& item, bool creatingPlaceholderIfMissing,
                       URLCompletion completion, Limit limit = gSourceTimeLimit);

  // The same for a caller that waits.
  TRef<YBItem*> itemForURL(QkURLRef url, TRef<QkErrorRef>* error = nullptr,
                           Limit limit = gSourceTimeLimit);
  TRef<YBItem*> itemForItemID(const tamsket::ItemID& id, TRef<QkErrorRef>* error = nullptr);
  TRef<YBItem*> rootItemForProviderDomain(const YBProviderDomain& domain,
                                          TRef<QkErrorRef>* error = nullptr);
  TRef<ZvURL*> URLForItem(const YBItem& item, bool creatingPlaceholderIfMissing,
                          TRef<QkErrorRef>* error = nullptr);

  static bool isTimeOut(QkErrorRef error);  // of a fetch; false for null

  // The YBAction bits that every one of the items allows.
  uint32_t eligibleActionsForItems(const std::vector<const YBItem*>& items) const;

  // Each makes a collection that is not started. All collections include hidden items.
  TRef<YBItemCollection*> collectionForFolderItem(const YBItem& folder) const;
  TRef<YBItemCollection*> rootCollectionForProviderDomain(const YBProviderDomain& domain) const;
  TRef<YBItemCollection*> trashCollectionForProviderDomain(const YBProviderDomain& domain) const;
  TRef<YBItemCollection*> appLibraryCollectionForProviderDomainID(QkStringRef identifier) const;
  // Null, with an error, outside every domain.
  TRef<YBItemCollection*> newCollectionWithItemAtURL(QkURLRef url, TRef<QkErrorRef>* error) const;

 private:
  explicit YBItemManager(tamsket::IFileProviders& source) : fSource(source) {}
  void Fetch(const std::string& domain, tamsket::ItemKey key, ItemCompletion completion,
             Limit limit);
  void FetchByID(const tamsket::ItemID& id, bool demandsPath, ItemCompletion completion,
                 Limit limit);

  tamsket::IFileProviders& fSource;
};
