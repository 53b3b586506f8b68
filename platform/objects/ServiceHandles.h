// Handles of desktop services, as far as they must be held and passed on: icons,
// shared file lists, network browsers, disks, images and fonts. All are counted objects of this
// layer. Their classes are defined with the services; where none exists, no such object does. Each
// handle moves to its service when that is built, and this header goes with the last.
#pragma once

#include "platform/objects/Object.h"

using PwQueryRef = class PwQuery*;

using IconRef = class Icon*;
using JzImageRef = class JzImage*;
using WqFontRef = class WqFont*;
using WqFontDescriptorRef = class WqFontDescriptor*;

using HqBrowserRef = class HqBrowser*;
using HqNodeRef = class HqBrowserNode*;

using ZxSessionRef = class ZxSession*;
using ZxDiskRef = class ZxDisk*;
using RzBackupMobileIteratorRef = class RzBackupMobileIterator*;

using SecTaskRef = class SecTask*;

using XjSharedFileListRef = class XjSharedFileList*;

class XjSharedFileListItem : public ZvObject {
 protected:
  using ZvObject::ZvObject;
};
using XjSharedFileListItemRef = XjSharedFileListItem*;

// The places before the first and behind the last item of a list, given where an item is expected.
// They are endless, so holding them counts nothing.
extern const XjSharedFileListItemRef kXjSharedFileListItemBeforeFirst;
extern const XjSharedFileListItemRef kXjSharedFileListItemLast;
