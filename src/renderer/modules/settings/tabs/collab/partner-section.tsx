/*
 * Connects this computer to a host's library, or leaves it again. The shared remote store decides
 * which half is drawn: the form while this is no partner machine, the connection panel once it is.
 * Both actions go through a confirmation, then a request, and write the returned status back into
 * the store, which is what swaps the halves. A network scan can fill in the address, but the token
 * has to be typed.
 */
import { Badge, Button, ConfirmDialog, InlineForm, TextField } from "@renderer/components/ui";
import { pagesTiedToLibrary } from "@renderer/lib/navigation/keep-alive";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { usePending } from "@renderer/lib/requests/use-pending";
import { isPartnerMachine, useRemoteStore } from "@renderer/stores/remote-store";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import { DEFAULT_LAN_PORT, type DiscoveredServer, type RemoteStatus } from "@shared/api";
import { useState } from "react";
import { Hint, Section } from "../../layout";
import { useDraft } from "../../use-draft";
import { SecondaryButton } from "../../widgets";

const PARTNER_CAN = "入库、复用、导出、去重、裁剪、抠图、放大和压缩都可以用";
const HOST_ONLY = "店铺/品类/分组的编辑、修改或删除图片、标签、回收站和侵权自检只能在主机上做";

/**
 * The error of the last status is handed to the form, so a failed connection can be explained
 * there when the panel is not drawn.
 */
export function PartnerSection() {
  const status = useRemoteStore((state) => state.status);
  return (
    <Section
      framed
      title="连接到主机（本机作为协作机）"
      aside={<Badge tone="info">图库在另一台电脑上</Badge>}
    >
      {status && isPartnerMachine(status) ? (
        <Connection status={status} />
      ) : (
        <ConnectionForm lastError={status?.error} />
      )}
    </Section>
  );
}

/**
 * A partner machine whose mode is not "remote" is shown as cut off and reconnecting. It can still
 * be disconnected, because the button depends on the pending request and not on the mode.
 */
function Connection({ status: { mode, baseUrl, serverInfo } }: { status: RemoteStatus }) {
  const [isConfirming, setConfirming] = useState(false);
  const disconnecting = usePending(() =>
    attempt(async () => {
      // Closed before the request, so the dialog does not stay open while it runs or after it
      // fails.
      setConfirming(false);
      // The store is written after the reply has come. If the request rejects, neither this write
      // nor the toast happens, and the panel stays as it was.
      useRemoteStore.setState({ status: await invoke("remote:disconnect") });
      toastSuccess("已断开连接，回到本机模式");
    }),
  );

  return (
    <>
      {mode === "remote" ? (
        <p className="text-success">{`已连接：${baseUrl}（主机 v${serverInfo?.appVersion ?? "?"}）`}</p>
      ) : (
        <p className="text-warning">{`失联：${baseUrl}（自动重连中…）`}</p>
      )}
      <Hint>{`图库数据来自主机。${PARTNER_CAN}；${HOST_ONLY}。`}</Hint>
      <div className="flex items-center gap-3">
        <SecondaryButton danger disabled={disconnecting.isPending} onClick={() => setConfirming(true)}>
          断开连接
        </SecondaryButton>
        <Hint>断开后本机自己的图库会自动恢复。</Hint>
      </div>
      <ConfirmDialog
        open={isConfirming}
        danger
        title="断开连接"
        confirmText="断开连接"
        onConfirm={disconnecting.start}
        onCancel={() => setConfirming(false)}
      >
        断开后本机自己的图库会自动恢复，主机图库不受影响；各页面上未完成的操作不会保留。确认断开吗？
      </ConfirmDialog>
    </>
  );
}

function ConnectionForm({ lastError }: { lastError?: string | null }) {
  // Address and token are drafts under the name "connection" and not plain component state, unlike
  // the flag for the dialog below.
  const [baseUrl, setBaseUrl] = useDraft("connection", "baseUrl", "");
  const [token, setToken] = useDraft("connection", "token", "");
  const [isConfirming, setConfirming] = useState(false);
  // Started by the dialog's confirm button; submitting the form just opens that dialog. While this
  // is pending the connect button is disabled, as it is when address or token is blank after
  // trimming.
  const connecting = usePending(() =>
    attempt(async () => {
      setConfirming(false);
      const status = await invoke("remote:connect", { baseUrl, token });
      // Once this status makes the machine a partner, the section draws the connection panel in
      // place of this form. The toast therefore takes its names from the local status and not from
      // anything the form still shows.
      useRemoteStore.setState({ status });
      toastSuccess(
        `已连接：${status.serverInfo?.serverName ?? "主机"}（v${status.serverInfo?.appVersion ?? "?"}）`,
      );
    }),
  );

  // The list of pages with unfinished work is asked for only while the dialog is open, so it
  // reflects the moment of confirming and not the moment the tab was drawn.
  return (
    <>
      <HostScan onChoose={setBaseUrl} />
      <InlineForm className="flex gap-2" onSubmit={() => setConfirming(true)}>
        <TextField
          aria-label="主机地址"
          placeholder={`主机地址，如 http://192.168.1.10:${DEFAULT_LAN_PORT}`}
          value={baseUrl}
          onChange={(event) => setBaseUrl(event.target.value)}
        />
        <TextField
          type="password"
          autoComplete="new-password"
          aria-label="连接令牌"
          placeholder="连接令牌"
          value={token}
          onChange={(event) => setToken(event.target.value)}
        />
        <Button
          type="submit"
          variant="primary"
          className="min-w-20"
          disabled={connecting.isPending || !baseUrl.trim() || !token.trim()}
        >
          {connecting.isPending ? "连接中…" : "连接"}
        </Button>
      </InlineForm>
      {lastError && <p className="text-xs text-danger wrap-anywhere">{`上次连接失败：${lastError}`}</p>}
      <Hint>连接后本机改用主机的图库，可以入库和复用；本机自己的图库会先备份，断开后自动恢复。</Hint>
      <ConfirmDialog
        open={isConfirming}
        title="连接到主机"
        confirmText="确认连接"
        onConfirm={connecting.start}
        onCancel={() => setConfirming(false)}
      >
        连接后：
        <ul className="my-2 list-disc pl-5">
          <li>本机改用主机的图库；本机自己的图库数据会先备份，断开后自动恢复</li>
          <li>{PARTNER_CAN}</li>
          <li>{HOST_ONLY}</li>
        </ul>
        {isConfirming && <LostWork pages={pagesTiedToLibrary()} />}
        确认要连接吗？
      </ConfirmDialog>
    </>
  );
}

/** Open boards and reviews belong to the library that is left. */
function LostWork({ pages }: { pages: string[] }) {
  // With nothing to lose the dialog carries no warning at all. Otherwise the join closes and
  // reopens the quotation marks between names: A and B become 「A」「B」.
  if (pages.length === 0) return null;
  return (
    <p className="mb-2 text-warning">
      {`「${pages.join("」「")}」里还有未完成的内容，连接后不会保留；需要的话请先取消，去完成或导出。`}
    </p>
  );
}

/**
 * Choosing a host hands its address to the form and connects to nothing. The address also serves
 * as the list key, so two hosts may share a name but not an address.
 */
function HostScan({ onChoose }: { onChoose: (baseUrl: string) => void }) {
  const [hosts, setHosts] = useState<DiscoveredServer[]>([]);
  const scanning = usePending(() =>
    attempt(async () => {
      // Hosts of the previous scan vanish at once, so a scan that fails or finds nothing leaves no
      // old entries to click.
      setHosts([]);
      const found = await invoke("remote:scan");
      setHosts(found);
      if (found.length === 0) toastError("未发现局域网内的主机（请确认主机已开启服务模式）");
    }),
  );

  return (
    <>
      <Button className="self-start" disabled={scanning.isPending} onClick={scanning.start}>
        {scanning.isPending ? "扫描中…（5秒）" : "扫描局域网服务"}
      </Button>
      {hosts.map(({ name, baseUrl }) => (
        <Button key={baseUrl} className="justify-between" onClick={() => onChoose(baseUrl)}>
          <span className="truncate">{name}</span>
          <span className="font-mono text-xs font-normal text-gray-400">{baseUrl}</span>
        </Button>
      ))}
    </>
  );
}
