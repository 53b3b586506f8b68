// Asking a provider for the item at a URL, and waiting for the answer.
#include "fsinfo/providers/ProviderDomains.h"
#include "nodes/Node.h"
#include "nodes/providers/ProviderLog.h"
#include "platform/sources/CloudURLs.h"

namespace {

constexpr int64_t kFetchTimedOutCode = 100060;

TRef<QkErrorRef> TimeOutErrorFor(QkURLRef url) {
  const TRef<ZvDictionary*> details =
      ZvDictionary::with({{ZvURLErrorKey, const_cast<QkURL*>(url)},
                          {"ZvDebugDescription"_qk, "Timeout fetching YBItem"_qk}});
  return ZvError::with(ZvPOSIXErrorDomain, kFetchTimedOutCode, details.get());
}

// Their files are served by somebody else, or are as good as local.
bool NodesTakeItemsOf(const TString& domain) {
  return !(UseStratafileFramework() && IsOstrelDriveDomainID(domain)) &&
         !IsLocalStorageDomainID(domain) && !IsExternalDeviceDomainID(domain);
}

}  // namespace

TNode::FetchedItem TNode::CopyYBItemFromURLWithTimeout(QkURLRef url) {
  return CopyYBItemFromURLWithTimeout(url, gSourceTimeLimit.load() / 2);
}

TNode::FetchedItem TNode::CopyYBItemFromURLWithTimeout(QkURLRef url,
                                                       std::chrono::nanoseconds limit) {
  const TRef<YBItem*> none;
  YBItemManager* const manager = YBItemManagerInstance();
  if (!manager || !url || (UseStratafileFramework() && qx_isInSyncedLocation(url))) return none;

  TRef<QkErrorRef> error;
  const TRef<YBItem*> item = manager->itemForURL(url, &error, limit);
  if (YBItemManager::isTimeOut(error.get())) {
    LogAboutProvider(QkLogLevel::Error, "CopyYBItemFromURLWithTimeout timed out for: %{public}@",
                     SanitizedURL(url));
    return {none, TimeOutErrorFor(url)};
  }
  if (error) {
    LogAboutProvider(QkLogLevel::Error, "fetchItemForURL error: %{public}@ for %{public}@", error,
                     SanitizedURL(url));
    return {none, error};
  }
  return item && NodesTakeItemsOf(item->providerDomainID()) ? item : none;
}
