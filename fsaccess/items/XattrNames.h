// The names of the extended attributes that copies write.
//
// A flagged name tells every program to leave the attribute out of copies. Any thread may call, and
// the names live as long as the process.
#pragma once

#include <string>

// Stamps of a copy that is not finished, see ResumableCopies.h.
const std::string& CheckPointXattrName();
const std::string& SourceInodeXattrName(bool flagged);
const std::string& SourceVolumeUUIDXattrName(bool flagged);

// On files of a backup: which of them shared their data. The backup program writes them.
const std::string& PreservedPerfectCloneXattrName();
const std::string& PreservedCloneExtentsXattrName();
const std::string& PreservedCloneFamilyXattrName();

const std::string& ProtectionClassXattrName();
const std::string& ChecksumXattrName();
