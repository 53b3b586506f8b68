#include "fsinfo/providers/ProviderDomains.h"

#include "foundation/Log.h"
#include "foundation/Preferences.h"
#include "foundation/Redaction.h"
#include "fsaccess/items/URLInfo.h"
#include "platform/coordination/FileCoordinator.h"
#include "platform/sources/CloudURLs.h"
#include "platform/sources/SourceKeys.h"
#include "tamsket/Status.h"

namespace {

template <class... More>
void LogAboutRoot(QkLogLevel level, const char* format, QkURLRef root, const More&... more) {
  if (LogWithVantlogEnabled())
    LogMessage(TLogCategory::YBProvider, level, format, SanitizedURL(root), more...);
}

}  // namespace

bool UseStratafileFramework() {
  // Every record asks, and none of the three can change.
  static const bool use =
      !OstrelDriveYBFSEnabled() && ZvClassFromString("QXContainer") && TQkURLInfo::GetUserID() != 0;
  return use;
}

const ZvClass* YBProviderDomainClass() {
  return ZvClassFromString("YBProviderDomain");
}

YBItemManager* YBItemManagerInstance() {
  return YBItemManager::defaultManager();
}

TRef<ZvString*> OstrelDriveDomainIDForDataSeparated(bool dataSeparated) {
  if (!OstrelDriveYBFSEnabled()) return nullptr;
  if (!dataSeparated) return YBProviderDomain::mainOstrelDriveDomainID();
  if (TRef<ZvString*> identifier = YBProviderDomain::dataSeparatedOstrelDriveDomainID())
    return identifier;
  if (LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::YBProvider, QkLogLevel::Debug,
               "Failed to get domain ID for data separated Ostrel Drive account");
  }
  return "com.corvell.Stratafile.OstrelDriveBaylineManaged/OstrelDrive"_qk;
}

bool IsOstrelDriveDomainID(const TString& identifier) {
  if (identifier.IsEmpty()) return false;
  const std::string_view text = identifier.Utf8();
  return text == "com.corvell.Stratafile.MobileDocumentsBayline" ||
         text.starts_with("com.corvell.Stratafile.OstrelDriveBayline/") ||
         text.starts_with("com.corvell.Stratafile.MobileDocumentsBaylineManaged/") ||
         identifier == OstrelDriveDomainIDForDataSeparated(/*dataSeparated=*/false) ||
         identifier == OstrelDriveDomainIDForDataSeparated(/*dataSeparated=*/true);
}

bool IsLegacyOstrelDrive(const TString& identifier) {
  return !OstrelDriveYBFSEnabled() && IsOstrelDriveDomainID(identifier);
}

bool IsLocalStorageDomainID(const TString& identifier) {
  return identifier.Utf8() == "com.corvell.Bayline.LocalStorage";
}

bool IsExternalDeviceDomainID(const TString& identifier) {
  return identifier.Utf8().starts_with("com.corvell.filesystems.Nimbrel.Bayline") ||
         identifier.Utf8().starts_with("com.corvell.SMBClientProvider.Bayline");
}

bool IsDefaultYBDomain(const YBProviderDomain* domain) {
  return domain && domain->value().identifier == domain->value().provider;
}

bool IsDomainDisconnected(const YBProviderDomain* domain) {
  return domain && domain->disconnectionState() != tamsket::Domain::kConnected;
}

bool BaylineDomainsHaveEquivalentProperties(const YBProviderDomain* a, const YBProviderDomain* b) {
  if (!a || !b) return a == b;
  return a->isEqual(b) && a->isEnabled() == b->isEnabled() && a->isHidden() == b->isHidden() &&
         a->needsAuthentication() == b->needsAuthentication() &&
         IsDomainDisconnected(a) == IsDomainDisconnected(b) &&
         a->storageURLsAreInTransientState() == b->storageURLsAreInTransientState() &&
         a->storageURLs()->isEqual(b->storageURLs().get());
}

TRef<ZvArray*> GetStorageURLsForDomain(const YBProviderDomain* domain) {
  return domain ? domain->storageURLs() : nullptr;
}

TRef<ZvPersonNameComponents*> YBSharedItemCreator(const YBItem* item) {
  if (!item) return nullptr;
  const bool isInsideCloudShare =
      !item->isTopLevelSharedItem() && IsOstrelDriveDomainID(item->providerDomainID());
  return isInsideCloudShare ? item->creatorNameComponents() : item->ownerNameComponents();
}

bool URLMightBeInBayline(QkURLRef url) {
  if (!UseBaylineFramework() || !YBURLMightBeInBayline(url)) return false;
  return !UseStratafileFramework() || !qx_containerID(url);
}

TRef<YBProviderDomain*> YBProviderDomainForURL(QkURLRef url) {
  TRef<YBProviderDomain*> domain = YBProviderDomain::providerDomainForURL(url);
  if (!domain || !domain->supportsEnumeration()) return nullptr;
  if (UseStratafileFramework() && IsOstrelDriveDomainID(domain->identifier())) return nullptr;
  return domain;
}

bool IsDatalessNow(QkURLRef url) {
  const TRef<ZvURL*> fresh = QkURLCreateFilePathURL(url);
  return fresh && TQkURLInfo::GetBooleanProperty(fresh.get(), _kQkURLIsSystemDatalessFaultKey);
}

bool IsDatalessDomain(QkURLRef root, bool materialize) {
  if (!IsDatalessNow(root)) return false;
  LogAboutRoot(QkLogLevel::Default, "Root of domain is dataless %{public}@", root);
  if (!materialize) return true;

  LogAboutRoot(QkLogLevel::Default, "Forcing materialization of domain %{public}@", root);
  if (const TRef<QkErrorRef> error =
          ZvFileCoordinator::make()->coordinateReadingWithinLimit(root)) {
    LogAboutRoot(QkLogLevel::Error,
                 "Failed to materialize domain root %{public}@ with error: %{public}@", root,
                 error);
    return true;
  }
  const bool isDataless = IsDatalessNow(root);
  LogAboutRoot(QkLogLevel::Default,
               isDataless ? "Failed to materialize domain %{public}@ without error"
                          : "Materialized domain %{public}@",
               root);
  return isDataless;
}

wstd::optional_err<TRef<ZvURL*>, int> MyYBResolveSymlink(QkURLRef, uint8_t) {
  return {TRef<ZvURL*>(), kStatusDataless};
}

TString BaylineInternalErrorDomain() {
  return ZvBaylineInternalErrorDomain;
}

TString QXErrorDomain() {
  return kQXErrorDomain;
}

TString Zv_YBErrorSuppressionCheckboxIsChecked() {
  return "YBErrorSuppressionCheckboxIsChecked"_qk;
}

TString BaylineSharedItemPermissionsReadOnly() {
  return ZvURLUbiquitousSharedItemPermissionsReadOnly;
}
