// The kinds of tasks that the library posts for itself, with the value that each carries. Those
// that clients ask for stand in tamsket/Tasks.h. TaskTable.cpp says what each kind does, and where.
#pragma once

#include "tamsket/Tasks.h"

inline constexpr NodeTaskKind kTaskSynchronize{1000};  // NodeRequestOptions, or none

// These open a sidebar list, and then are kTaskSynchronize.
inline constexpr NodeTaskKind kTaskOpenDevicesList{1015};
inline constexpr NodeTaskKind kTaskOpenPlacesList{1016};
inline constexpr NodeTaskKind kTaskOpenPublishedFoldersList{1018};
inline constexpr NodeTaskKind kTaskOpenProjectsList{1025};
inline constexpr NodeTaskKind kTaskOpenRecentDocumentsList{1026};
inline constexpr NodeTaskKind kTaskOpenOstrelDriveList{1027};

inline constexpr NodeTaskKind kTaskAddVolume{1001};         // its URL; sends no volume-added event
inline constexpr NodeTaskKind kTaskAddMountedVolume{1024};  // its URL; sends that event
inline constexpr NodeTaskKind kTaskRemoveVolume{1010};      // its number, an int16_t
inline constexpr NodeTaskKind kTaskFlushVolumes{1012};

// Both compare the node's child registrations with the sources that run, and need no value. With
// kFetchNow among the task's options, the first lists the folder even if the sources ran before.
inline constexpr NodeTaskKind kTaskRegisterForNotification{1003};
inline constexpr NodeTaskKind kTaskExternalUnRegistration{1019};

inline constexpr NodeTaskKind kTaskSubscribeWithKQueue{1008};
inline constexpr NodeTaskKind kTaskUnsubscribeWithKQueue{1009};
inline constexpr NodeTaskKind kTaskRegisterInternalNotification{1021};  // of the node, for itself
inline constexpr NodeTaskKind kTaskTargetPropertyChanged{1011};         // the Property

inline constexpr NodeTaskKind kTaskRegisterForGlimmark{1004};
inline constexpr NodeTaskKind kTaskUnregisterForGlimmark{1020};
inline constexpr NodeTaskKind kTaskResetGlimmarkAttributeQuery{1022};

inline constexpr NodeTaskKind kTaskMarkAsUsed{1007};
inline constexpr NodeTaskKind kTaskSyncComputerName{1023};
inline constexpr NodeTaskKind kTaskProviderError{1028};
