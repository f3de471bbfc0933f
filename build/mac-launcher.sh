#!/bin/sh
app="$(cd "$(dirname "$0")/../Resources/app" && pwd)"
# Pictures are decoded on Node's thread pool, whose size is fixed once the process has started.
export UV_THREADPOOL_SIZE=$(($(getconf _NPROCESSORS_ONLN) + 4))
unset NODE_OPTIONS
# The launcher ends at once. While it ran, macOS would not start it again for a second click, and it is the
# second start that brings the window to the front.
exec "$app/node" --input-type=commonjs -e '
  const args = ["--enable-source-maps", process.argv[1]];
  require("child_process").spawn(process.execPath, args, { detached: true, stdio: "ignore" }).unref();
' "$app/dist/main/index.js"
