// The accounts of the cloud drive and their containers. Without a source there are none. Any thread
// may call.
#pragma once

#include <vector>

#include "platform/sources/SourceValues.h"

inline ZvString* const QXDefaultContainerID = "com.corvell.Stratafile"_qk;

// Both are posted to the local centre when the source says that something has changed, from the
// first question about accounts on.
inline ZvString* const QXContainerListDidChangeNotification =
    "QXContainerListDidChangeNotification"_qk;
inline ZvString* const QXAccountTokenDidChangeNotification =
    "QXAccountTokenDidChangeNotification"_qk;

// Keys: "identifier", "name", "URL" of its documents folder.
class QXContainer final : public IdentifiedObject<tamsket::Container> {
 public:
  static TRef<QXContainer*> with(tamsket::Container container);

  // Those of the main account.
  static TRef<ZvDictionary*> allContainersByContainerID();
  static std::vector<TRef<QXContainer*>> documentsContainersInBackupHomeAtURL(QkURLRef home);

  TRef<ZvString*> identifier() const { return Text(value().identifier); }
  TRef<ZvString*> localizedName() const { return Text(value().name); }
  TRef<ZvURL*> documentsURL() const { return URLFrom(value().documentsPath, /*isDirectory=*/true); }
  bool isInInitialState() const { return value().isInInitialState; }
  bool isDocumentScopePublic() const { return value().hasPublicScope; }
  TRef<ZvArray*> bundleIdentifiers() const { return StringsFrom(value().bundleIdentifiers); }
  TRef<ZvArray*> imageRepresentationsAvailable() const { return StringsFrom(value().images); }
  TRef<ZvDate*> lastServerUpdate() const { return DateFrom(value().lastUpdate); }

  std::string description() const override;
  TRef<ZvObject*> valueForKey(std::string_view key) const override;

 private:
  using IdentifiedObject::IdentifiedObject;
};

class QXAccountDescriptor final : public IdentifiedObject<tamsket::Account> {
 public:
  static TRef<QXAccountDescriptor*> with(tamsket::Account account);

  static std::vector<TRef<QXAccountDescriptor*>> allLoggedInAccountDescriptors();
  // The first that is not data-separated, or null.
  static TRef<QXAccountDescriptor*> mainAccountDescriptor();

  TRef<ZvString*> accountIdentifier() const { return Text(value().identifier); }
  TRef<ZvString*> organizationName() const { return Text(value().organisation); }
  bool isDataSeparated() const { return value().isDataSeparated; }
  TRef<ZvURL*> rootURL() const { return URLFrom(value().root, /*isDirectory=*/true); }

  std::string description() const override;

 private:
  using IdentifiedObject::IdentifiedObject;
};

// Tells the source that nothing more is needed for now.
void QXDaemonConnectionInvalidate();
