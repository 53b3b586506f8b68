// The set-user-ID and set-group-ID bits, and the capabilities of a file: whoever runs it gets other
// rights than his own.
#pragma once

struct FileStatus;

namespace Files {

// Whether a copy may get them from its source. On a volume that is mounted "nosuid" they have no
// effect, since anybody may have set them there; a program of root's that acts for an ordinary user
// (UserActedFor.h) must not bring them to life.
bool MayPassOnSetIDBits(const FileStatus& source);

}  // namespace Files
