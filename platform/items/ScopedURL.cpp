/*
 * Opens the item of a URL, provided it is a file or folder that grants the wanted access, and
 * wraps the open item; any failure yields null.
 */
#include "platform/items/ScopedURL.h"

#include "platform/files/FileRights.h"
#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"

namespace {

ErrorNumber OpenItem(const std::string& path, bool isReadOnly, OpenFile& item) {
  FileStatus status;
  if (const ErrorNumber error = Files::TargetStatus(path, status)) return error;
  if (status.kind == ItemKind::Folder) {
    // Opening a folder does not show whether it can be written, so the right is asked for. The
    // "/." makes the question about the folder behind a link.
    if (!isReadOnly && !Files::AskRights(path + "/.").write) return kEACCES;
    return Files::OpenFolder(path, Files::Links::Follow, item);
  }
  if (status.kind != ItemKind::File) return kEINVAL;
  const Files::Access access = isReadOnly ? Files::Access::Read : Files::Access::ReadWrite;
  return Files::Open(path, {.access = access, .links = Files::Links::Follow}, item);
}

}  // namespace

TRef<ZvSecurityScopedURLWrapper*> ZvSecurityScopedURLWrapper::with(QkURLRef url, bool isReadOnly) {
  const TRef<ZvString*> path = FileSystemPathOf(url);
  OpenFile item;
  if (!path || OpenItem(std::string(path->utf8()), isReadOnly, item) != kNoError) return nullptr;
  return TAutoRef<ZvSecurityScopedURLWrapper*>(
      new ZvSecurityScopedURLWrapper(url, isReadOnly, std::move(item)));
}
