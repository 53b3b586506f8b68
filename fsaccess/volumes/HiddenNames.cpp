/*
 * Starts with fixed names and adds those listed in the volume's ".hidden" file, so that Contains
 * has a single set to search.
 */
#include "fsaccess/volumes/HiddenNames.h"

#include "platform/items/Stream.h"

HiddenNames::HiddenNames()
    : fNames{"mach (Halvex OS 9)"_qk,
             "mach.sym (Halvex OS 9)"_qk,
             "mach"_qk,
             "mach.sym"_qk,
             "automount"_qk,
             "Network Trash Folder"_qk,
             "TheVolumeSettingsFolder"_qk,
             "Temporary Items"_qk} {}

void HiddenNames::ReadFileIn(QkURLRef root) {
  const std::lock_guard guard(fLock);
  // Set before reading, so a missing or unreadable file is not tried again.
  if (std::exchange(fIsFileRead, true)) return;
  std::vector<TString> names;
  ReadHiddenList(names, ZvURL::fileURL(root, ".hidden"_qk, false).get());
  fNames.insert(names.begin(), names.end());
}

bool HiddenNames::Contains(const TString& name) const {
  const std::lock_guard guard(fLock);
  return fNames.contains(name);
}

void ReadHiddenList(std::vector<TString>& names, QkURLRef file) {
  constexpr size_t kLongestPiece = 764;
  // The file is whatever the maker of the disk liked. No real list comes near this.
  constexpr size_t kLongestList = 1 << 20;

  const TRef<QkReadStreamRef> stream = QkReadStream::withURL(file);
  if (!stream || !stream->open()) return;
  std::vector<uint8_t> bytes(kLongestList);
  std::string_view text(reinterpret_cast<const char*>(bytes.data()),
                        stream->read(bytes).value_or(0));
  while (!text.empty()) {
    std::string_view piece = text.substr(0, kLongestPiece);
    // The piece keeps its line end, so that removing it from `text` moves past that too.
    if (const size_t end = piece.find('\n'); end != piece.npos) piece = piece.substr(0, end + 1);
    text.remove_prefix(piece.size());
    piece.remove_prefix(std::min(piece.find_first_not_of(" \t"), piece.size()));
    // Cutting at either character also copes with lines that end in "\r\n". A line of 1000 bytes
    // without blanks gives two names, of 764 and 236 bytes.
    names.emplace_back(ZvString::withFileName(piece.substr(0, piece.find_first_of("\r\n"))));
  }
}
