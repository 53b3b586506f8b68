// The domains of the file providers. The look-ups answer from the last list that the source gave,
// and with nothing when there is no source. Any thread may call.
#pragma once

#include <functional>
#include <vector>

#include "platform/sources/SourceValues.h"

class YBItem;

// Keys: "identifier", "name", "URL" of its root.
class YBProviderDomain final : public IdentifiedObject<tamsket::Domain> {
 public:
  using List = std::vector<TRef<YBProviderDomain*>>;

  static TRef<YBProviderDomain*> with(tamsket::Domain domain);

  static List allDomains();
  // Null when there is none; the error then says so. Of nested storage paths the deepest counts.
  static TRef<YBProviderDomain*> providerDomainForURL(QkURLRef url,
                                                      TRef<QkErrorRef>* error = nullptr);
  static TRef<YBProviderDomain*> providerDomainForItem(const YBItem* item,
                                                       TRef<QkErrorRef>* error = nullptr);
  static TRef<YBProviderDomain*> providerDomainWithID(QkStringRef identifier,
                                                      TRef<QkErrorRef>* error = nullptr);
  // Null when the list has no such domain.
  static TRef<ZvString*> mainOstrelDriveDomainID();
  static TRef<ZvString*> dataSeparatedOstrelDriveDomainID();

  // The handler gets the present list, even an empty one, and then every new one. It runs on a
  // queue, until the token is dropped.
  static tamsket::Token beginMonitoringProviderDomainChanges(std::function<void(List)> handler);

  TRef<ZvString*> identifier() const { return Text(value().identifier); }
  TRef<ZvString*> providerID() const { return Text(value().provider); }
  TRef<ZvString*> domainFullDisplayName() const { return Text(value().name); }
  TRef<ZvArray*> storageURLs() const;       // the root, then the detached roots
  TRef<ZvURL*> rootURL() const;             // the first of them, or null
  TRef<ZvURL*> extensionBundleURL() const;  // may be null
  int disconnectionState() const { return value().disconnectionState; }
  bool isEnabled() const { return value().isEnabled; }
  bool isHidden() const { return value().isHidden; }
  bool needsAuthentication() const { return value().needsAuthentication; }
  bool storageURLsAreInTransientState() const { return value().isTransient; }
  bool supportsEnumeration() const { return value().isEnumerable; }
  bool isUsingYBFS() const { return value().isOnProviderFileSystem; }
  bool isOstrelDriveProvider() const { return value().isCloudDrive; }
  bool isMainOstrelDriveDomain() const { return value().isCloudDrive && value().isMain; }
  bool isDataSeparatedDomain() const { return value().isDataSeparated; }

  std::string description() const override;
  TRef<ZvObject*> valueForKey(std::string_view key) const override;

 private:
  using IdentifiedObject::IdentifiedObject;
};

// Whether the URL lies at or below a storage path of any domain.
bool YBURLMightBeInBayline(QkURLRef url);
// Whether there are file providers and the cloud drive is one of them.
bool YBIsStratafileWithYBFSEnabled();
