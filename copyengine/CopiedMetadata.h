// What a finished copy gets beside its data: attributes, dates, marks, owner, access lists and
// mode.
#pragma once

#include "copyengine/SourceItem.h"

struct CopyRules;

// What new items have from their folder, so that a copy changes only what has to be changed.
struct FolderGifts {
  uid_t owner;
  gid_t group;
  bool hasAccessList;
  bool passesGroup;  // to all that is made in it and below, by the set-group-ID bit

  // `item` has just been made in the folder.
  static FolderGifts Of(int folder, int item);
};

// Of an open file or folder. Only a lost second fork is an error, and in a move an attribute that
// finds no room. The locks are not among it, since nothing could follow them.
int32_t GiveMetadata(const SourceItem& source, int copy, const CopyRules& rules,
                     const FolderGifts& gifts, bool keepsAttributes);
// The same for a folder that is not finished: others may not see it as a whole one, and the copy
// may go on later.
void GiveMetadataOfUnfinished(const SourceItem& source, int copy, const CopyRules& rules,
                              const FolderGifts& gifts);
void GiveMetadataOfLink(const SourceItem& source, const Files::Place& copy, const CopyRules& rules);

// The last thing that happens to a copy.
void GiveLocks(const SourceItem& source, const Files::Place& copy, const CopyRules& rules,
               bool keepsAttributes);
