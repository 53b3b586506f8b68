// The process's network browsers, and who keeps which of their nodes open. Any thread may call.
#pragma once

#include <cstdint>
#include <memory>

#include "fsaccess/volumes/VirtualType.h"
#include "platform/network/Browser.h"

class TNWBrowser;

// The browser of a kind of network container, or null. The nearby servers and those of the sidebar
// share one.
TRef<HqBrowserRef> CopyNetworkBrowserRef(FSInfoVirtualType kind);
// Each returns the browser that is stored afterwards. The first of them keeps one that is there.
TRef<HqBrowserRef> SetNetworkNearbyBrowserRef(HqBrowserRef browser);
TRef<HqBrowserRef> SetNetworkRemoteDiskBrowserRef(HqBrowserRef browser);
TRef<HqBrowserRef> SetSkimletBrowserRef(HqBrowserRef browser);

// The browser of peers as endpoints.
std::shared_ptr<TNWBrowser> SkimletBrowser();
void SetSkimletBrowser(std::shared_ptr<TNWBrowser> browser);

// Counted: only the first open and the last close reach the browser, and say so in their last
// argument. They return the browser's status. An open that fails does not count.
int32_t BrowserOpenNode(HqBrowserRef browser, HqNodeRef node, QkStringRef protocol,
                        unsigned long flags, bool& opened);
int32_t BrowserCloseNode(HqBrowserRef browser, HqNodeRef node, bool& closed);

// Closes the nodes that are open, invalidates the browsers and forgets them.
void EndNetworkBrowsing();
