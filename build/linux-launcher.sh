#!/bin/sh
app="$(dirname "$(readlink -f "$0")")/app"
# Pictures are decoded on Node's thread pool, whose size is fixed once the process has started.
export UV_THREADPOOL_SIZE=$(($(getconf _NPROCESSORS_ONLN) + 4))
unset NODE_OPTIONS
exec "$app/node" --enable-source-maps "$app/dist/main/index.js"
