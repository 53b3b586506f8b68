"""A client that needs no header: calls the library through ctypes, lists a folder, and sees a new
file arrive on the loop of asyncio."""

import asyncio
import os
import sys
from ctypes import (CDLL, CFUNCTYPE, POINTER, Structure, byref, c_bool, c_char_p, c_int, c_int32,
                    c_size_t, c_uint32, c_uint64, c_void_p)

# What the headers name.
K_STATUS_OK = 0
K_NO_OPTIONS = 0
K_NOTIFY_CHILDREN = 0x2
K_EVENT_CHILD_ADDED = 3
PR_NAME = int.from_bytes(b"pnam", "big")

NodeWakeCallback = CFUNCTYPE(None, c_uint64)


class NodeClientContext(Structure):
    _fields_ = [("info", c_void_p), ("retain", c_void_p), ("release", c_void_p)]


library = CDLL("libtamsket.so.0")


def function(name, result, *arguments):
    found = getattr(library, name)
    found.restype = result
    found.argtypes = arguments
    return found


def checked(name, *arguments):
    """A function whose answer is a status."""
    call = function(name, c_int32, *arguments)

    def checked_call(*values):
        status = call(*values)
        assert status == K_STATUS_OK, (name, status)

    return checked_call


release = function("QkRelease", None, c_void_p)
create_string = function("QkStringCreateWithBytes", c_void_p, c_char_p, c_size_t)
get_bytes = function("QkStringGetBytes", c_char_p, c_void_p, POINTER(c_size_t))
get_descriptor = function("VKMainLoopGetDescriptor", c_int)
run_due = function("VKMainLoopRunDue", c_bool)

open_context = checked("NodeContextOpen")
close_context = checked("NodeContextClose")
copy_node = function("NodeCopyFromPathName", c_void_p, c_void_p, c_void_p, c_uint32)
copy_string = checked("NodeCopyPropertyAsQkString", c_void_p, c_uint32, POINTER(c_void_p), c_void_p,
                      c_uint32)

new_iterator = checked("NodeNewIterator", c_void_p, POINTER(c_void_p), c_void_p, c_uint32)
first = function("NodeIteratorFirst", c_void_p, c_void_p)
following = function("NodeIteratorNext", c_void_p, c_void_p)
dispose_iterator = function("NodeDisposeIterator", None, c_void_p)

new_queue = checked("NodeNewEventQueue", POINTER(c_uint64))
dispose_queue = checked("NodeDisposeEventQueue", c_uint64)
new_notifier = function("NodeNewChangeNotifier", c_void_p, c_uint64, NodeWakeCallback,
                        NodeClientContext)
dispose_notifier = function("NodeDisposeNotifier", None, c_void_p)
register = checked("NodeRegisterChangeNotification", c_void_p, c_void_p, c_uint32)
unregister = checked("NodeUnregisterChangeNotification", c_void_p, c_void_p, c_uint32)
next_event = function("NodeEventGetNextEvent", c_bool, POINTER(c_void_p), c_uint64)
get_kind = checked("NodeEventGetKind", c_void_p, POINTER(c_uint32))
copy_event_node = checked("NodeEventCopyNode", c_void_p, POINTER(c_void_p))


def take_name(node):
    """The name of a node, which is released."""
    text = c_void_p()
    copy_string(node, PR_NAME, byref(text), None, K_NO_OPTIONS)
    name = get_bytes(text, None)
    release(text)
    release(node)
    return name


def names_in(folder):
    children = c_void_p()
    new_iterator(folder, byref(children), None, K_NO_OPTIONS)
    names = []
    child = first(children)
    while child:
        names.append(take_name(child))
        child = following(children)
    dispose_iterator(children)
    return names


def added(queue):
    """The names of the children that the waiting events announce."""
    names = []
    event = c_void_p()
    while next_event(byref(event), queue):
        kind = c_uint32()
        node = c_void_p()
        get_kind(event, byref(kind))
        copy_event_node(event, byref(node))
        if kind.value == K_EVENT_CHILD_ADDED:
            names.append(take_name(node))
        else:
            release(node)
    return names


def make_file(*path):
    with open(os.path.join(*path), "x"):
        pass


async def main(path):
    not_utf8 = b"\xff.txt"
    make_file(path, not_utf8)
    open_context()
    text = create_string(path, len(path))
    folder = copy_node(text, None, K_NO_OPTIONS)
    release(text)

    loop = asyncio.get_running_loop()
    loop.add_reader(get_descriptor(), run_due)
    has_arrived = asyncio.Event()

    @NodeWakeCallback
    def wake(queue):
        if b"new" in added(queue):
            has_arrived.set()

    queue = c_uint64()
    new_queue(byref(queue))
    notifier = new_notifier(queue, wake, NodeClientContext())
    register(folder, notifier, K_NOTIFY_CHILDREN)
    assert names_in(folder) == [not_utf8]
    make_file(path, b"new")
    await has_arrived.wait()

    unregister(folder, notifier, K_NOTIFY_CHILDREN)
    dispose_notifier(notifier)
    dispose_queue(queue)
    release(folder)
    close_context()


asyncio.run(main(os.fsencode(sys.argv[1])))
