// The list of the documents that one program has used, the latest first.
#pragma once

#include <string>

#include "platform/lists/ListSource.h"

class RecentDocuments final : public ListSource {
 public:
  // The path is that of a file as RecentFiles.h reads it.
  RecentDocuments(std::string path, std::string program)
      : fPath(std::move(path)), fProgram(std::move(program)) {}

  ErrorNumber read(ListContents& contents) override;
  Watch watch(DispatchQueue* queue, Block changed) override;

 private:
  const std::string fPath;
  const std::string fProgram;
};
