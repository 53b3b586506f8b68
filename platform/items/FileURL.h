// The URL of a path. Any thread may use it.
//
// Either it holds its path whole, or a name and the path of its folder: the items of one folder
// then share that text, and whoever asks for the name gets the string itself.
#pragma once

#include "platform/items/URL.h"

class FileURL final : public ZvURL {
 public:
  // Both are in the form that URL.h gives; nothing is checked.
  FileURL(TRef<ZvString*> path, bool isDirectory) : ZvURL(isDirectory), fName(std::move(path)) {}
  FileURL(TRef<ZvString*> folder, TRef<ZvString*> name, bool isDirectory)
      : ZvURL(isDirectory), fFolder(std::move(folder)), fName(std::move(name)) {}

  TRef<ZvString*> path() const override;
  TRef<ZvString*> lastPathComponent() const override;

 private:
  const TRef<ZvString*> fFolder;  // null when the path is whole
  const TRef<ZvString*> fName;    // or the whole path
};
