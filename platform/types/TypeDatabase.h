// All declared types: those of the shared MIME database below the fixed ones. Code outside this
// folder uses Type.h.
//
// The database is read once; types that are installed later are known to the next process. Any
// thread may call.
#pragma once

#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/types/FixedTypes.h"
#include "platform/types/MimeGlobs.h"
#include "platform/types/MimeMagic.h"
#include "platform/types/Type.h"

class TypeDatabase {
 public:
  // The one of the desktop's data folders.
  static const TypeDatabase& shared();

  // Reads "mime" in each of the folders; an earlier one overrides a later one.
  explicit TypeDatabase(std::vector<std::string> dataFolders);

  ZbType* fixed(FixedType type) const { return fTypes[static_cast<size_t>(type)].get(); }
  const MimeGlobs& globs() const { return fGlobs; }

  // See Type.h.
  TRef<ZbType*> typeWithIdentifier(std::string_view identifier) const;
  TRef<ZbType*> typeWithExtension(std::string_view extension, const ZbType* conformingTo) const;
  // A dynamic type of data for what has no extension, such as a four-character code.
  TRef<ZbType*> dynamicType(std::string_view tag) const;

  // The type of a file that begins with these bytes; never null. It takes contentsExtent() bytes.
  // Where the file's name has left contenders, it is one of them.
  ZbType* typeOfContents(std::string_view start, std::span<ZbType* const> contenders = {}) const;
  size_t contentsExtent() const;

  std::string readDescription(const ZbType& type) const;

 private:
  std::vector<std::string> readFiles(const std::string& name) const;
  template <class Visit>
  void forEachPair(const std::string& file, char separator, Visit visit) const;

  ZbType* declared(std::string_view identifier) const;
  void declare(std::string_view identifier);
  void readTypes();
  void readIcons();
  void readParents();
  const MimeMagic& magic() const;

  const std::vector<std::string> fDataFolders;
  std::vector<std::unique_ptr<ZbType>> fTypes;  // the fixed ones first, in their order
  TextMap<ZbType*> fByIdentifier;               // aliases too
  MimeGlobs fGlobs;

  mutable std::once_flag fMagicOnce;
  mutable MimeMagic fMagic;  // read when the first file's contents are asked about
};
