/*
 * Lets this computer offer its library on the local network: a switch, a port and, while the
 * switch is on, the server's state and token. Both controls follow one path: save the setting, ask
 * the server for its status again, then word a toast by the answer. The status is thus read after
 * the save, and the same query result feeds the lines drawn below.
 */
import { Badge, Button, Checkbox, InlineForm, TextField } from "@renderer/components/ui";
import { copyText } from "@renderer/lib/clipboard";
import { invoke } from "@renderer/lib/requests/invoke";
import { useQuery } from "@renderer/lib/requests/use-query";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import { DEFAULT_LAN_PORT, type LanServerStatus } from "@shared/api";
import type { AppSettings } from "@shared/types";
import { useState } from "react";
import { saveSettings } from "../../actions";
import { Hint, Section } from "../../layout";
import { smallInputCls } from "../../widgets";

const askStatus = () => invoke("server:status");

export function HostSection({ settings }: { settings: AppSettings }) {
  const { data: status, reload } = useQuery(askStatus);

  // A save that does not succeed ends here without a toast from this method. After one that does,
  // switching off is reported as done whatever the status says, while switching on counts as a
  // success only if the server reports that it runs.
  async function toggleServerMode(serverModeEnabled: boolean): Promise<void> {
    if (!(await saveSettings({ serverModeEnabled }))) return;
    const now = await reload();
    if (!serverModeEnabled) toastSuccess("局域网服务已关闭");
    else if (now?.running) toastSuccess(`局域网服务已启动：${now.lanUrl}`);
    else toastError(`局域网服务启动失败：${now?.error ?? "未知原因"}`);
  }

  // The port may be saved while the service is off, so a server that is not running is no error in
  // itself. Failure is reported only when the service is enabled and gives an error; what remains
  // is a plain "saved".
  async function saveServerPort(serverModePort: number): Promise<void> {
    if (!(await saveSettings({ serverModePort }))) return;
    const now = await reload();
    if (now?.running) toastSuccess(`端口已保存，服务运行于 ${now.lanUrl}`);
    else if (now?.enabled && now.error) toastError(`局域网服务启动失败：${now.error}`);
    else toastSuccess("端口已保存");
  }

  return (
    <Section framed title="局域网服务（实验）" aside={<Badge tone="accent">图库在这台电脑上</Badge>}>
      <div className="flex items-center justify-between gap-4">
        <Checkbox
          checked={settings.serverModeEnabled}
          onChange={({ target }) => toggleServerMode(target.checked)}
        >
          开启服务模式（本机作为主机）
        </Checkbox>
        <PortField stored={settings.serverModePort} onSave={saveServerPort} />
      </div>
      {settings.serverModeEnabled ? (
        <>
          <StatusLine status={status} />
          {status?.token && <Token token={status.token} />}
        </>
      ) : (
        <Hint>开启后局域网内的协作机可扫描到本机，凭连接令牌使用本机图库。</Hint>
      )}
    </Section>
  );
}

function PortField({ stored, onSave }: { stored: number; onSave: (port: number) => Promise<void> }) {
  // Null means untouched, and the field then shows the stored port. An emptied field is "" and not
  // null, so it stays empty while the user types.
  const [typed, setTyped] = useState<string | null>(null);

  async function save(): Promise<void> {
    const port = Number(typed ?? stored);
    // An emptied field becomes Number("") = 0 and is refused by the lower bound, as 80 is; 5231.5
    // fails the integer test, and letters give NaN, which fails it too.
    if (Number.isInteger(port) && port >= 1024 && port <= 65535) await onSave(port);
    else toastError("端口需为 1024 ~ 65535 的整数");
    // Runs after a refusal as well, so the field falls back to the stored port. It has to come
    // after the await, or the old port would show while the new one is being saved.
    setTyped(null);
  }

  return (
    <InlineForm className="flex items-center gap-2 text-gray-400" onSubmit={save}>
      端口
      <TextField
        aria-label="端口"
        className={smallInputCls}
        placeholder={String(DEFAULT_LAN_PORT)}
        value={typed ?? stored}
        onChange={(event) => setTyped(event.target.value)}
        onBlur={() => typed !== null && save()}
      />
    </InlineForm>
  );
}

/**
 * Running is tested before the error, so an error reported beside a running server is not shown
 * here. A status that has not arrived yet ends in the waiting hint.
 */
function StatusLine({ status }: { status?: LanServerStatus }) {
  if (status?.running) {
    const { lanUrl, otherLanUrls } = status;
    return (
      <>
        <p className="text-xs text-success">{`运行中：${lanUrl}（同一局域网内的协作机可连接此地址）`}</p>
        {otherLanUrls.length > 0 && <Hint>{`连不上时，再试这些地址：${otherLanUrls.join("、")}`}</Hint>}
      </>
    );
  }
  if (status?.error)
    return <p className="text-xs text-danger wrap-anywhere">{`启动失败：${status.error}`}</p>;
  return <Hint>未运行（等待启动…）</Hint>;
}

function Token({ token }: { token: string }) {
  const copyServerToken = () => copyText(token, "连接令牌已复制");

  return (
    <div className="flex items-center gap-2 text-xs">
      <span className="shrink-0 text-gray-400">连接令牌：</span>
      <code title={token} className="truncate rounded-md bg-hover px-2 py-1 select-all">
        {token}
      </code>
      <Button size="sm" onClick={copyServerToken}>
        复制
      </Button>
    </div>
  );
}
