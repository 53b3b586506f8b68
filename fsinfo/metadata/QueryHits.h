// How a record tells the running searches that it has changed its item, so that their hits of the
// same item follow.
#pragma once

#include <atomic>

#include "foundation/Property.h"
#include "foundation/PropertyReference.h"
#include "platform/metadata/MetadataItem.h"

// Runs on the thread that made the change, under no lock. The item is never null.
using HitChangeHandler = void (*)(const TPropertyReference& value, Property code, PwItemRef item);

// LATER(searches): set this to TNodeQuery::NotifyPropertyChangedIfNeeded when the library opens.
inline std::atomic<HitChangeHandler> gHitChangeHandler = nullptr;

void NotifyHitsOfChange(const TPropertyReference& value, Property code, PwItemRef item);
