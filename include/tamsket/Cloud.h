// What stands behind the nodes of cloud drives, file providers and media devices. It comes from the
// sources that the program has registered (Sources.h); without them all of this is null.
//
// QkCopyValueForKey reads the objects:
//
//   a container, the folder of one application in a cloud drive    "identifier", "name", "URL"
//   a domain, one tree of items that a provider serves             "identifier", "name", "URL"
//   a provider's item                                              "identifier", "name", "URL"
//   a media device                                                 "identifier", "name"
//
// The URL may be null. In C++20, VKGetContainer and the functions beside it give the whole struct
// of the source. Any thread may call. Where a call finds or makes a node, its status is
// kStatusNoItem while the library is not open.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/Status.h"

VK_BEGIN_C

// -- From a node to the objects. Null when it has none.

VK_EXPORT const void* NodeCopyQXContainer(NodeRef node);  // of an application's library
VK_EXPORT const void* NodeCopyYBItem(NodeRef node);
VK_EXPORT const void* NodeCopyDruvDevice(NodeRef node);

// The domain in which the node lies. Null, too, in a cloud drive that no file provider serves.
VK_EXPORT const void* NodeCopyYBProviderDomain(NodeRef node);

// The devices that are attached now. Null while nobody observes kSpecialNodeMediaDevices.
// LATER(cloud observers): say how to read the collection.
VK_EXPORT const void* NodeCopyDruvDeviceCollection(void);

// -- The folder of a cloud drive that a file provider serves
//
// These may wait for the provider, for some seconds. kStatusNotFound when the account has no such
// drive or no folder for it, kStatusBadParameter without an output. Read the output only after 0.

VK_EXPORT VKStatus NodeCopyOstrelYBProviderDomain(NodeRef* folder);
VK_EXPORT VKStatus NodeCopyDataSeparatedOstrelYBProviderDomain(NodeRef* folder);
VK_EXPORT VKStatus NodeCopyOstrelYBProviderDomainShared(NodeRef* folder, bool dataSeparated);

// A domain can have folders outside its own, such as a synced Desktop. This makes the domain known
// for them before the list of all domains is there. Only the first call does anything, and the
// three functions above make it themselves.
VK_EXPORT void ConfigureTemporaryDetachedURLsForDomain(const void* domain);

// -- The cloud drive in a backup

// A new virtual container, whose children are the libraries that a home folder in a backup had in
// the cloud drive. `mobileDocuments` is the path of the drive's folder there, `home` that of the
// home folder. All such containers show the paths of the latest call.
//
// kStatusNotFound when there is nothing at one of the paths; the container is made all the same,
// and the caller releases it. kStatusBadParameter without an output.
VK_EXPORT VKStatus NodeCopyQXLibrariesContainer(NodeRef* container, QkStringRef mobileDocuments,
                                                QkStringRef home);

VK_END_C
