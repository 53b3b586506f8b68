// What everybody asks before touching a domain of the file providers: which mode is on, which
// identifiers name the cloud drive, and which domain a URL belongs to. Without sources the answers
// are null and false. Any thread may call.
//
// OstrelDriveYBFSEnabled and BaylineErrorDomain stand in lower folders, and come with this header.
#pragma once

#include <cstdint>

#include "foundation/OptionalErr.h"
#include "foundation/StatusTranslation.h"
#include "foundation/String.h"
#include "fsaccess/items/CloudDrive.h"
#include "platform/sources/ItemManager.h"
#include "platform/system/Class.h"

// The legacy mode: there is a cloud drive, it is no file provider's, and the user is not root.
bool UseStratafileFramework();

// Each is null when there are no file providers.
const ZvClass* YBProviderDomainClass();
YBItemManager* YBItemManagerInstance();

// -- Identifiers

// That of the managed or of the personal account. Null unless the cloud drive is a provider's.
TRef<ZvString*> OstrelDriveDomainIDForDataSeparated(bool dataSeparated);
bool IsOstrelDriveDomainID(const TString& identifier);
bool IsLegacyOstrelDrive(const TString& identifier);  // that, while the drive is no provider's
bool IsLocalStorageDomainID(const TString& identifier);
bool IsExternalDeviceDomainID(const TString& identifier);

// -- Domains and items, each of which may be null

bool IsDefaultYBDomain(const YBProviderDomain* domain);
bool IsDomainDisconnected(const YBProviderDomain* domain);
// Whether nothing that a node shows differs between the two.
bool BaylineDomainsHaveEquivalentProperties(const YBProviderDomain* a, const YBProviderDomain* b);
TRef<ZvArray*> GetStorageURLsForDomain(const YBProviderDomain* domain);
// Null when it is the current user.
TRef<ZvPersonNameComponents*> YBSharedItemCreator(const YBItem* item);

// -- URLs

bool URLMightBeInBayline(QkURLRef url);
// Null, too, for a domain that cannot be listed, and for the cloud drive's in the legacy mode.
TRef<YBProviderDomain*> YBProviderDomainForURL(QkURLRef url);

// Asks the disk through a new URL, since the caller's may know the flags from earlier.
bool IsDatalessNow(QkURLRef url);

// Whether the root of a domain is without its contents. When asked to, this first has the provider
// bring them, and waits for that no longer than gSourceTimeLimit.
bool IsDatalessDomain(QkURLRef root, bool materialize);

// Always fails with kStatusDataless. No path here is unresolvable for want of contents, so
// providers are not asked to resolve symlinks.
wstd::optional_err<TRef<ZvURL*>, int> MyYBResolveSymlink(QkURLRef url, uint8_t flags);

// -- Constants

TString BaylineInternalErrorDomain();
TString QXErrorDomain();
TString Zv_YBErrorSuppressionCheckboxIsChecked();
TString BaylineSharedItemPermissionsReadOnly();
