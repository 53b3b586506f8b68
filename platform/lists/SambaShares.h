// The folders that the user has published with "net usershare", by the names of the shares.
#pragma once

#include <string>

#include "platform/lists/ListSource.h"

class SambaShares final : public ListSource {
 public:
  static constexpr const char* kSystemFolder = "/var/lib/samba/usershares";

  // Samba keeps one file for each share in the folder, which belongs to the user who made it.
  explicit SambaShares(std::string folder) : fFolder(std::move(folder)) {}

  ErrorNumber read(ListContents& contents) override;
  Watch watch(DispatchQueue* queue, Block changed) override;

 private:
  const std::string fFolder;
};
