/*
 * Supplies the controls that the settings views are put together from: page switch, mode cards,
 * status line, badges, text fields and the save button. Values come in as props and choices go
 * back through callbacks; the one state held here is whether the discard question is open. The
 * save button is the link to the drafts: it marks their owner as unsaved through `useUnsavedMark`,
 * and offers to drop them once the user has confirmed.
 */
import type { IconComponent } from "@renderer/components/icons";
import {
  Badge,
  Button,
  type ButtonProps,
  ConfirmDialog,
  Notice,
  SegmentedControl,
  TextField,
  Tooltip,
} from "@renderer/components/ui";
import { clsx } from "clsx";
import { Cloud, Info, Monitor } from "lucide-react";
import { type ComponentProps, type ReactNode, useId, useState } from "react";
import type { CapabilityDescription } from "./capability-texts";
import { Hint } from "./layout";
import { useUnsavedMark } from "./use-draft";

export const smallInputCls = "w-24 tabular-nums";
export const labelCls = "text-xs font-medium text-gray-400";

interface CapsuleNavProps<Id extends string> {
  items: readonly { id: Id; label: string }[];
  active: Id;
  onChange: (id: Id) => void;
}

/**
 * `Id` runs through the items, the active id and the callback, so a caller with a union of ids
 * gets that union back and not a plain string.
 */
export function CapsuleNav<Id extends string>({ items, active, onChange }: CapsuleNavProps<Id>) {
  const options = items.map(({ id, label }) => ({ value: id, label }));
  return (
    <div className="flex h-12 shrink-0 items-center justify-center border-b">
      <SegmentedControl label="子页面" options={options} value={active} onChange={onChange} />
    </div>
  );
}

interface ChoiceCardProps {
  title: string;
  icon?: IconComponent;
  recommended?: boolean;
  /**
   * Goes out as `aria-pressed`, which the accent styles also key on, so the look and the announced
   * state cannot drift apart.
   */
  chosen: boolean;
  onClick: () => void;
  children: string;
}

export function ChoiceCard({ title, icon: Icon, recommended, chosen, onClick, children }: ChoiceCardProps) {
  return (
    <button
      type="button"
      aria-pressed={chosen}
      className="card flex flex-1 flex-col gap-1 p-3 text-left transition-colors hover:border-gray-600 aria-pressed:border-accent aria-pressed:bg-accent/6"
      onClick={onClick}
    >
      <span className="flex items-center gap-2 font-medium">
        {Icon && <Icon className="size-4 text-gray-500" strokeWidth={1.7} />}
        {title}
        {recommended && <Badge tone="accent">推荐</Badge>}
      </span>
      <span className="text-xs text-gray-400">{children}</span>
    </button>
  );
}

interface ModeCardsProps {
  isLocal: boolean;
  /** By what is stored, which a click on a card does not change. */
  usesCloud: boolean;
  /** What the user does to put this machine into service. */
  switchStep: string;
  onSelectLocal: () => void;
  onSelectCloud: () => void;
}

/**
 * `isLocal` is the card now selected and `usesCloud` is what is stored, so the two can differ
 * until the switch is made. The warning appears just for local selected over a stored cloud
 * service, because images still leave the computer then. The reverse case, cloud selected while
 * local is stored, shows no notice.
 */
export function ModeCards(props: ModeCardsProps) {
  return (
    <>
      <div className="flex gap-3">
        <ChoiceCard
          title="本机运行"
          icon={Monitor}
          recommended
          chosen={props.isLocal}
          onClick={props.onSelectLocal}
        >
          免费、图片不离开电脑、断网也能用。首次使用需下载一次组件。
        </ChoiceCard>
        <ChoiceCard title="云端运行" icon={Cloud} chosen={!props.isLocal} onClick={props.onSelectCloud}>
          老旧电脑速度更快；需要注册云服务并粘贴密钥，处理时图片会上传。
        </ChoiceCard>
      </div>
      {props.isLocal && props.usesCloud && (
        <Notice tone="warning">{`目前仍在使用云端服务，图片仍会上传；${props.switchStep}后才改为本机运行。`}</Notice>
      )}
    </>
  );
}

/**
 * Exactly one of three headlines shows: unavailable, available in the cloud, or available on this
 * machine. The cloud headline claims no more than that a key is saved, while the local one puts a
 * tick before `title`. `aria-live` has a change of state read out without moving the focus.
 */
export function CapabilityStatusCard({
  available,
  isCloud,
  title,
  detail,
  reason,
}: CapabilityDescription & { title: string }) {
  // An unavailable capability explains itself with `reason`, an available one with `detail`. If
  // the chosen text is empty, the paragraph is left out. It is clamped to two lines, so the full
  // text is repeated in the `title` attribute.
  const secondLine = available ? detail : reason;
  return (
    <section aria-label="当前状态" aria-live="polite" className="flex min-w-0 items-baseline gap-3">
      <h2 className={clsx(labelCls, "shrink-0")}>当前状态</h2>
      <div className="min-w-0">
        {!available && <StatusDot className="text-danger">暂不可用</StatusDot>}
        {available && isCloud && (
          <StatusDot className="text-gray-300">密钥已保存，未经验证（有误会在使用时报错）</StatusDot>
        )}
        {available && !isCloud && <StatusDot className="text-success">{`✓ ${title}`}</StatusDot>}
        {secondLine && (
          <p
            title={secondLine}
            className={clsx(
              "line-clamp-2 text-xs wrap-anywhere",
              available ? "text-gray-500" : "text-danger",
            )}
          >
            {secondLine}
          </p>
        )}
      </div>
    </section>
  );
}

/**
 * The dot is filled with the current text colour, so the one colour class in `className` sets both
 * the dot and the words.
 */
function StatusDot({ className, children }: { className: string; children: string }) {
  return (
    <p className={clsx("font-medium", className)}>
      <span className="mr-2 inline-block size-2 rounded-full bg-current align-[1px]" />
      {children}
    </p>
  );
}

interface SaveButtonProps extends ButtonProps {
  saving?: boolean;
  idleText?: string;
  busyText?: string;
  /** The owner of the drafts that it saves. */
  draftsOf?: string;
  /** Says beside the button that something waits for it. */
  unsaved?: boolean;
  /** Drops what waits, after a question. */
  onDiscard?: () => void;
}

/**
 * `disabled` is taken out of the rest, since the spread comes later and would otherwise undo the
 * lock during a save. The button text is set by `idleText` and `busyText`; children passed by a
 * caller do not show.
 */
export function SaveButton({
  saving = false,
  idleText = "保存",
  busyText = "保存中…",
  draftsOf,
  unsaved,
  onDiscard,
  disabled,
  ...rest
}: SaveButtonProps) {
  // Called on each render, also with nothing unsaved, because passing false is what clears the
  // mark. Without `draftsOf` it does nothing. Unmounting does not clear the mark, so drafts left
  // in another view still count.
  useUnsavedMark(draftsOf, !!unsaved);
  return (
    <div className="flex shrink-0 items-center gap-3">
      {unsaved && <Hint warning>有未保存的修改</Hint>}
      {unsaved && onDiscard && <DiscardButton disabled={saving} onDiscard={onDiscard} />}
      <Button variant="primary" className="min-w-20" disabled={saving || disabled} {...rest}>
        {saving ? busyText : idleText}
      </Button>
    </div>
  );
}

/**
 * Locked while a save runs, so that the drafts being saved are not dropped halfway.
 */
function DiscardButton({ disabled, onDiscard }: { disabled: boolean; onDiscard: () => void }) {
  const [isAsking, setAsking] = useState(false);
  // Closes the question first. If the discard then turns `unsaved` false, the save button takes
  // this component away; if not, the dialog is at least not left open.
  const discard = () => {
    setAsking(false);
    onDiscard();
  };
  return (
    <>
      <SecondaryButton disabled={disabled} onClick={() => setAsking(true)}>
        放弃修改
      </SecondaryButton>
      <ConfirmDialog
        open={isAsking}
        danger
        title="放弃修改"
        confirmText="放弃修改"
        onConfirm={discard}
        onCancel={() => setAsking(false)}
      >
        这里的内容会恢复到上次保存时的样子，没有保存的修改不再保留。
      </ConfirmDialog>
    </>
  );
}

export function SecondaryButton({ danger, ...props }: ButtonProps & { danger?: boolean }) {
  return <Button className={clsx(danger && "border-danger/40 text-danger hover:border-danger")} {...props} />;
}

/**
 * The `enabled:` prefix keeps the AI colours to a usable button, so a disabled one falls back to
 * the look of the primary variant.
 */
export function AiButton(props: ButtonProps) {
  return (
    <Button variant="primary" className="enabled:bg-[rgb(var(--ai-text))] enabled:hover:bg-ai" {...props} />
  );
}

/**
 * The icon has no text of its own, so the tip doubles as the accessible name. Being a real button,
 * it can also be reached by keyboard.
 */
export function InfoTip({ text }: { text: string }) {
  return (
    <Tooltip text={text} placement="right">
      <button type="button" aria-label={text} className="cursor-help rounded-full text-gray-500">
        <Info className="size-3.5" />
      </button>
    </Tooltip>
  );
}

/**
 * Something missing is a warning if `required` and neutral otherwise. For example, label "A" reads
 * "✓ A" when ready and "需下载 A" when not, whatever `required` says.
 */
export function AssetBadge({
  ready,
  label,
  required,
}: {
  ready: boolean;
  label: string;
  required?: boolean;
}) {
  const missingTone = required ? "warning" : "neutral";
  return <Badge tone={ready ? "success" : missingTone}>{`${ready ? "✓" : "需下载"} ${label}`}</Badge>;
}

/**
 * The field's own `onChange` is left out of the inherited props because this one passes on the
 * text and not the event.
 */
interface SettingFieldProps extends Omit<ComponentProps<typeof TextField>, "onChange"> {
  label: string;
  /** Masked, and never filled in by the browser. */
  secret?: boolean;
  onChange?: (text: string) => void;
  /** `Hint`s under the field. */
  children?: ReactNode;
}

/**
 * The generated id ties the label to the input. Callers should not pass an `id`: the props are
 * spread last and would replace the one that the label points to.
 */
export function SettingField({ label, secret, onChange, children, ...props }: SettingFieldProps) {
  const id = useId();
  return (
    <div className="flex min-w-0 flex-col gap-1">
      <label htmlFor={id} className={labelCls}>
        {label}
      </label>
      <TextField
        id={id}
        {...(secret && { type: "password", autoComplete: "new-password" })}
        onChange={(event) => onChange?.(event.target.value)}
        {...props}
      />
      {children}
    </div>
  );
}
