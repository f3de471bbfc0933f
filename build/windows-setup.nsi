; Installs for the current user, without an administrator. The library and the database lie elsewhere, and
; neither an upgrade nor the uninstaller touches them.

Target amd64-unicode
SetCompressor ${COMPRESSOR}
ManifestDPIAware true
RequestExecutionLevel user
Name "Gravomi"
BrandingText "Gravomi ${VERSION}"
OutFile "${OUT}"
InstallDir "$LOCALAPPDATA\Programs\Gravomi"

!define UNINSTALL_KEY "Software\Microsoft\Windows\CurrentVersion\Uninstall\Gravomi"
!define MUI_ICON "icon.ico"
!define MUI_UNICON "icon.ico"
!define MUI_FINISHPAGE_RUN "$INSTDIR\Gravomi.exe"
!define MUI_UNCONFIRMPAGE_TEXT_TOP "将从这台电脑卸载 Gravomi。图库、数据库和设置都会保留。"
!include LogicLib.nsh
!include MUI2.nsh

; No page for choosing the folder: it is ours alone, so clearing it can never meet a seller's files.
!insertmacro MUI_PAGE_INSTFILES
!insertmacro MUI_PAGE_FINISH
!insertmacro MUI_UNPAGE_CONFIRM
!insertmacro MUI_UNPAGE_INSTFILES
!insertmacro MUI_LANGUAGE SimpChinese

; A running program's file cannot be opened for writing. It is never killed: it may be in mid-import.
!macro RemoveInstalledApplication
  ${DoWhile} ${FileExists} "$INSTDIR\app\node.exe"
    ClearErrors
    FileOpen $0 "$INSTDIR\app\node.exe" a
    ${IfNot} ${Errors}
      FileClose $0
      ${Break}
    ${EndIf}
    ${IfNot} ${Cmd} `MessageBox MB_RETRYCANCEL|MB_ICONEXCLAMATION "Gravomi 正在运行。请先关闭它的窗口，再点「重试」。" /SD IDCANCEL IDRETRY`
      SetErrorLevel 2
      Quit
    ${EndIf}
  ${Loop}
  ; The command line can name another folder, whose "app" need not be ours.
  ${If} ${FileExists} "$INSTDIR\Gravomi.exe"
    RMDir /r "$INSTDIR\app"
  ${EndIf}
!macroend

; Inference and the key store need it, and a fresh Windows has none. ONNX Runtime crashes on one before 14.40.
Function OfferVisualCppRuntime
  GetDLLVersion "$SYSDIR\msvcp140.dll" $0 $1
  ${If} $0 < 0x000E0028
  ${AndIf} ${Cmd} `MessageBox MB_YESNO|MB_ICONINFORMATION "Gravomi 的图片识别和密钥保存需要微软的 Visual C++ 运行库，这台电脑上还没有，或版本太旧。$\n$\n现在从微软官网下载吗？下载后双击安装即可。" /SD IDNO IDYES`
    ExecShell "open" "https://aka.ms/vs/17/release/vc_redist.x64.exe"
  ${EndIf}
FunctionEnd

; The places of src/shell/browser/find-browser.mjs.
!macro ReturnIfBrowserIn FOLDER
  ${If} ${FileExists} "${FOLDER}\Google\Chrome\Application\chrome.exe"
  ${OrIf} ${FileExists} "${FOLDER}\Microsoft\Edge\Application\msedge.exe"
  ${OrIf} ${FileExists} "${FOLDER}\Chromium\Application\chrome.exe"
    Return
  ${EndIf}
!macroend

Function AskForBrowser
  !insertmacro ReturnIfBrowserIn "$PROGRAMFILES64"
  !insertmacro ReturnIfBrowserIn "$PROGRAMFILES32"
  !insertmacro ReturnIfBrowserIn "$LOCALAPPDATA"
  MessageBox MB_ICONINFORMATION "Gravomi 借助 Microsoft Edge 或 Google Chrome 显示窗口，这台电脑上没有找到它们。请先安装其中一个，再启动 Gravomi。" /SD IDOK
FunctionEnd

Section
  !insertmacro RemoveInstalledApplication
  SetOutPath "$INSTDIR"
  File "${FILES}/Gravomi.exe"
  SetOutPath "$INSTDIR\app"
  File /r "${FILES}/app/*"
  SetOutPath "$INSTDIR"
  WriteUninstaller "$INSTDIR\Uninstall.exe"

  CreateShortcut "$SMPROGRAMS\Gravomi.lnk" "$INSTDIR\Gravomi.exe"
  CreateShortcut "$DESKTOP\Gravomi.lnk" "$INSTDIR\Gravomi.exe"
  WriteRegStr HKCU "${UNINSTALL_KEY}" DisplayName "Gravomi"
  WriteRegStr HKCU "${UNINSTALL_KEY}" DisplayVersion "${VERSION}"
  WriteRegStr HKCU "${UNINSTALL_KEY}" DisplayIcon "$INSTDIR\Gravomi.exe"
  WriteRegStr HKCU "${UNINSTALL_KEY}" UninstallString '"$INSTDIR\Uninstall.exe"'

  Call OfferVisualCppRuntime
  Call AskForBrowser
SectionEnd

Section Uninstall
  !insertmacro RemoveInstalledApplication
  Delete "$INSTDIR\Gravomi.exe"
  Delete "$INSTDIR\Uninstall.exe"
  RMDir "$INSTDIR"
  Delete "$SMPROGRAMS\Gravomi.lnk"
  Delete "$DESKTOP\Gravomi.lnk"
  DeleteRegKey HKCU "${UNINSTALL_KEY}"
SectionEnd
