#!/bin/sh
echo 'No usable sandbox!' >&2
sleep 0.1
echo '[ERROR:third_party/crashpad/crashpad/util/file/filesystem_posix.cc:58] not a directory' >&2
exit 1
