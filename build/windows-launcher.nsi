; Gravomi.exe: a program without a window, which starts the runtime with its console hidden.

Target amd64-unicode
SilentInstall silent
RequestExecutionLevel user
OutFile "${OUT}"
Icon "icon.ico"
VIProductVersion "${FILE_VERSION}"
VIAddVersionKey FileDescription "Gravomi"
VIAddVersionKey FileVersion "${VERSION}"
VIAddVersionKey LegalCopyright ""

Section
  ; Pictures are decoded on Node's thread pool, whose size is fixed once the process has started.
  ReadEnvStr $0 NUMBER_OF_PROCESSORS
  IntOp $0 $0 + 4
  System::Call 'kernel32::SetEnvironmentVariable(t "UV_THREADPOOL_SIZE", t r0)'
  System::Call 'kernel32::SetEnvironmentVariable(t "NODE_OPTIONS", p 0)'

  ; Not the installation's folder: a browser that was started from there would keep it from being removed.
  SetOutPath "$PROFILE"
  ClearErrors
  ExecShell "" "$EXEDIR\app\node.exe" '--enable-source-maps "$EXEDIR\app\dist\main\index.js"' SW_HIDE
  IfErrors 0 +2
  MessageBox MB_ICONSTOP "Gravomi 无法启动：程序文件缺失，或被杀毒软件拦截。请重新安装，图库不受影响。"
SectionEnd
