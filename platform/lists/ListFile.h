// A list that is kept in a file of its own (docs/list-files.md).
//
// Readers take no lock, as the file is only ever replaced whole. Writers take turns through a lock
// file. A file that cannot be read is never replaced.
#pragma once

#include <string>

#include "platform/lists/ListSource.h"

class OpenFile;

class ListFile final : public ListSource {
 public:
  // Neither the file nor its folder need exist: the list is then empty.
  explicit ListFile(std::string path) : fPath(std::move(path)) {}

  ErrorNumber read(ListContents& contents) override;
  ErrorNumber change(const Edit& edit) override;
  Watch watch(DispatchQueue* queue, Block changed) override;

 private:
  ErrorNumber lock(OpenFile& lockFile) const;
  ErrorNumber changeLocked(const Edit& edit);
  ErrorNumber replace(const QkData& data) const;

  const std::string fPath;
};
