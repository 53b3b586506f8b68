// Bundles: what programs, packages and frameworks say of themselves.
//
// A folder bundle keeps its information dictionary in "Info.plist", which stands in its folder
// "Contents" or "Resources" or in itself. Bundles never change; any thread may use them.
#pragma once

#include "platform/items/URL.h"
#include "platform/objects/Collections.h"

class QkBundle final : public ZvObject {
 public:
  static constexpr QkTypeID kTypeID = kQkTypeBundle;

  // The program that this process runs, as far as it has told (tamsket/MainBundle.h).
  static TRef<QkBundle*> main();
  static void setMainIdentifier(const char* identifier);  // UTF-8; null for none
  // This library's own bundle: the folder "tamsket" beside the library's file.
  static QkBundle* own();
  static TRef<ZvString*> pathOfLibrary();  // null when the loader does not know it
  // The bundle in a folder, read anew at every call. Null when there is no folder.
  static TRef<QkBundle*> withURL(QkURLRef folder);

  QkStringRef identifier() const;                                        // null when it has none
  QkDictionaryRef infoDictionary() const { return fInformation.get(); }  // may be empty

  // The text for a key in the user's language, else in English, else the key. The texts of a
  // language stand in a file named after it, as "de.plist".
  TRef<QkStringRef> localizedString(QkStringRef key) const;

  QkTypeID typeID() const override;
  std::string description() const override;

 private:
  QkBundle(QkStringRef folder, TRef<QkDictionaryRef> information)
      : fFolder(folder), fInformation(std::move(information)) {}

  TRef<QkStringRef> fFolder;  // null for the main bundle
  TRef<QkDictionaryRef> fInformation;
};
using QkBundleRef = const QkBundle*;

// The information dictionary of a folder bundle, or the one inside a program that is a single file:
// a property list in the section ".info_plist". Null when there is none.
TRef<QkDictionaryRef> QkBundleCopyInfoDictionaryForURL(QkURLRef url);

// The codes of a folder bundle's type and creator: the eight characters of "PkgInfo", which stands
// beside "Info.plist". False, and no change, without them.
bool QkBundleGetPackageInfoInDirectory(QkURLRef folder, uint32_t& type, uint32_t& creator);
