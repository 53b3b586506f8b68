/*
 * Checks that the readers of an event answer by its kind and by the type of its value, with events
 * that are about no node.
 */
#include "events/NodeEvent.h"

#include <gtest/gtest.h>

#include "platform/files/FileSecurity.h"
#include "platform/objects/Values.h"

namespace {

template <class T>
TNodeEvent Event(NodeEventKind kind, T value) {
  return {kind, {}, prNullProperty, TPropertyValue(value)};
}

TEST(NodeEvent, HasAStatusOnlyAsAnAnswer) {
  EXPECT_EQ(Event(kEventAliasResolved, kStatusOK).GetStatus(), kStatusOK);
  EXPECT_EQ(Event(kEventAliasFailed, kStatusNoTarget).GetStatus(), kStatusNoTarget);
  EXPECT_EQ(TNodeEvent(kEventBookmarkData, {}).GetStatus(), kStatusOK);
  // The value is the same kStatusOK as in the first case, but this kind does not report a status,
  // so the value is not looked at.
  EXPECT_EQ(Event(kEventPropertyChanged, kStatusOK).GetStatus(), kStatusNoValue);
}

TEST(NodeEvent, GivesItsValueOnlyAsWhatItIs) {
  const TRef<QkDataRef> data = ZvData::with(std::vector<uint8_t>{1});
  EXPECT_EQ(Event(kEventBookmarkData, data.get()).GetBookmarkData(), data.get());
  EXPECT_EQ(Event(kEventLocationData, data.get()).GetBookmarkData(), nullptr);
  // Without a value the type tag does not match, although the kind does.
  EXPECT_EQ(TNodeEvent(kEventBookmarkData, {}).GetBookmarkData(), nullptr);

  const TRef<QkFileSecurityRef> security = QkFileSecurity::make();
  EXPECT_EQ(Event(kEventPropertyChanged, security.get()).CopyPermissions(), security);
  EXPECT_EQ(Event(kEventPropertyChanged, data.get()).CopyPermissions(), nullptr);
}

}  // namespace
