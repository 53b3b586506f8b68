// Opening and closing the library. Nodes can be asked for only while it is open.
//
// Opens are counted, so the parts of a program need not know of each other: each closes what it has
// opened, and the last close ends the work. Any thread may call.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/Status.h"

VK_BEGIN_C

// The first open finds the computer, its volumes and the home folder. Always 0.
VK_EXPORT VKStatus NodeContextOpen(void);

// The last close writes the folder stores, stops all watching and clears the graph: find your nodes
// anew after the next open, since those of before may be kStatusNoItem then. A close without an
// open does nothing. Always 0.
VK_EXPORT VKStatus NodeContextClose(void);

// Opens the library for a file manager: it keeps the sidebar's lists itself, opens the store of
// each folder that is listed off the main thread, and reports volumes that are packages as such.
VK_EXPORT void _NodeContextOpenExtended(void);

// Writes all changed folder stores now, instead of within five seconds.
VK_EXPORT void NodeContextFlush(void);

// -- Settings. Set them before the first open.

VK_CONSTANT(uint32_t, kContextDefaults, 0);            // changes nothing
VK_CONSTANT(uint32_t, kContextAllowsStoresOfRoot, 1);  // the superuser, too, may make folder stores

// kStatusNoValue for any other option.
VK_EXPORT VKStatus _NodeContextSetOptions(uint32_t option);

// Hears true when a folder store gets changes that its file lacks, and false when they are written
// or dropped. The calls come on any thread. Null for none.
VK_EXPORT void _NodeSetInstantOffCallback(void (*callback)(bool isDirty));

// Frees the data that the client has given a node (_NodeSetCustomNode) when the node ends. The
// handle must not be kept. The calls come on any thread. Null for none.
VK_EXPORT void _NodeSetCustomNodesCallBacks(void (*release)(NodeRef node, void* data));

// -- What this library can do

VK_CONSTANT(uint32_t, kFeatureNodes, 0x1);        // always
VK_CONSTANT(uint32_t, kFeatureProviders, 0x6);    // file providers are used; both bits
VK_CONSTANT(uint32_t, kFeaturePeerBrowser, 0x8);  // the newer browser of peers that share

VK_EXPORT uint32_t _NodeVKFeatures(void);

VK_EXPORT int32_t _TamsketAPIVersion(void);  // 449

VK_END_C
