/*
 * Builds each attribute name on its first use and hands out a reference to it. The strings are
 * allocated and never freed, so no destructor runs at exit and a thread that is still working then
 * can go on using them. Names that must stay out of copies get their flag from
 * AttributeNameNeverCopied.
 */
#include "fsaccess/items/XattrNames.h"

#include "platform/files/FileAttributes.h"

using Files::AttributeNameNeverCopied;

const std::string& CheckPointXattrName() {
  static const auto& name =
      *new std::string(AttributeNameNeverCopied("com.corvell.wayfen.copy.checkpoint"));
  return name;
}

const std::string& SourceInodeXattrName(bool flagged) {
  static const auto& plain = *new std::string("com.corvell.wayfen.copy.source.inode");
  // Made from `plain`, which therefore has to come first. The two are different attributes on the
  // disk, so whoever looks for the stamp must know which form was written.
  static const auto& withFlag = *new std::string(AttributeNameNeverCopied(plain));
  return flagged ? withFlag : plain;
}

const std::string& SourceVolumeUUIDXattrName(bool flagged) {
  static const auto& plain = *new std::string("com.corvell.wayfen.copy.source.volumeuuid");
  static const auto& withFlag = *new std::string(AttributeNameNeverCopied(plain));
  return flagged ? withFlag : plain;
}

const std::string& PreservedPerfectCloneXattrName() {
  static const auto& name =
      *new std::string(AttributeNameNeverCopied("com.corvell.wayfen.copy.clone.perfect"));
  return name;
}

const std::string& PreservedCloneExtentsXattrName() {
  static const auto& name =
      *new std::string(AttributeNameNeverCopied("com.corvell.wayfen.copy.clone.extents"));
  return name;
}

const std::string& PreservedCloneFamilyXattrName() {
  static const auto& name =
      *new std::string(AttributeNameNeverCopied("com.corvell.wayfen.copy.clone.family"));
  return name;
}

const std::string& ProtectionClassXattrName() {
  static const auto& name =
      *new std::string(AttributeNameNeverCopied("com.corvell.wayfen.copy.protectionclass"));
  return name;
}

const std::string& ChecksumXattrName() {
  static const auto& name =
      *new std::string(AttributeNameNeverCopied("com.corvell.wayfen.copy.source.checksum"));
  return name;
}
