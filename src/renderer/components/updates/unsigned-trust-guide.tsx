import { Button, Dialog, Notice } from "@renderer/components/ui";
import { openInBrowser } from "@renderer/lib/navigation/external-links";
import { MAC_SECURITY_PREFS_URL } from "@shared/external-url";
import { TriangleAlert } from "lucide-react";
import { useState } from "react";

interface Step {
  title: string;
  detail: string;
}

const MAC_STEPS: Step[] = [
  {
    title: "应用首次启动会被 Gatekeeper 拦截",
    detail: "弹窗提示无法验证开发者，此时先把它关掉，不要移到废纸篓。",
  },
  { title: "打开「系统设置 → 隐私与安全性」", detail: "在「安全性」区域会看到「Gravomi」已被阻止的提示。" },
  { title: "点击「仍要打开」", detail: "系统会要求输入密码或使用 Touch ID 确认，按提示完成。" },
  { title: "下次启动即可直接打开", detail: "信任一次后系统会记住该应用，后续启动不再被拦截。" },
];

const WIN_STEPS: Step[] = [
  {
    title: "首次启动会被 SmartScreen 拦截",
    detail: "弹窗显示「Windows 已保护你的电脑」，此时不要直接关闭。",
  },
  { title: "点击「更多信息」", detail: "展开后会显示文件名；因为没有签名，发布者显示为未知。" },
  { title: "点击「仍要运行」", detail: "应用即可正常启动，后续启动不再拦截。" },
];

/** Only its button leads on: Escape and a click beside it do nothing. */
const WITHOUT_WAY_OUT = { open: true, onClose() {} };

/** How to make the system trust a program without a signing certificate. Shown at the first start. */
export function UnsignedTrustGuide({ onConfirm }: { onConfirm: () => void }) {
  const system = detectSystem();
  if (!system) return <UnknownSystemNote onConfirm={onConfirm} />;

  return (
    <Dialog
      {...WITHOUT_WAY_OUT}
      widthPx={560}
      title={
        <span className="flex items-center gap-2">
          <TriangleAlert className="size-4.5 text-warning" />
          {`首次启动 ${system} 信任提示`}
        </span>
      }
      footer={
        <>
          {system === "macOS" && (
            <Button variant="link" className="mr-auto text-xs" onClick={openSecuritySettings}>
              打开系统设置
            </Button>
          )}
          <ConfirmButton label="我已了解，继续" onConfirm={onConfirm} />
        </>
      }
    >
      <p className="px-5 pb-4 text-xs text-gray-400">
        软件尚未申请代码签名证书，首次启动会被系统安全机制拦截。请按以下步骤放行：
      </p>
      <div className="min-h-0 space-y-4 overflow-y-auto px-5">
        <StepList steps={system === "macOS" ? MAC_STEPS : WIN_STEPS} />
        <Notice>
          <strong className="font-medium">提示：</strong>
          {"此引导仅在首次启动展示一次，确认后将不再弹出。升级到新版本后，可能需要再放行一次。"}
        </Notice>
      </div>
    </Dialog>
  );
}

function detectSystem(): "macOS" | "Windows" | undefined {
  const { platform, userAgent } = navigator;
  if (/mac/i.test(platform) || /macintosh/i.test(userAgent)) return "macOS";
  return /win/i.test(platform) || /windows/i.test(userAgent) ? "Windows" : undefined;
}

function UnknownSystemNote({ onConfirm }: { onConfirm: () => void }) {
  return (
    <Dialog
      {...WITHOUT_WAY_OUT}
      title="信任提示"
      footer={<ConfirmButton label="我知道了" onConfirm={onConfirm} />}
    >
      <p className="px-5 text-sm text-gray-300">
        当前平台未识别为 macOS / Windows，信任引导已自动跳过。若应用被系统拦截，请参考系统文档手动放行。
      </p>
    </Dialog>
  );
}

function openSecuritySettings(): Promise<void> {
  return openInBrowser(MAC_SECURITY_PREFS_URL, "打开系统设置失败");
}

function ConfirmButton({ label, onConfirm }: { label: string; onConfirm: () => void }) {
  const [isConfirming, setConfirming] = useState(false);
  const confirm = () => {
    setConfirming(true);
    onConfirm();
  };
  return (
    <Button variant="primary" disabled={isConfirming} onClick={confirm}>
      {isConfirming ? "处理中…" : label}
    </Button>
  );
}

function StepList({ steps }: { steps: Step[] }) {
  return (
    <ol className="space-y-3">
      {steps.map(({ title, detail }, index) => (
        <li key={title} className="flex gap-3">
          <span className="grid size-6 shrink-0 place-items-center rounded-full bg-accent-soft text-xs font-semibold text-accent">
            {index + 1}
          </span>
          <div className="pt-0.5">
            <p className="text-sm font-medium">{title}</p>
            <p className="text-xs text-gray-500">{detail}</p>
          </div>
        </li>
      ))}
    </ol>
  );
}
