/*
 * Draws the image deduplication page as a wizard of three steps: comparing the new images with
 * each other, comparing them with the gallery, and exporting. `DedupePage` calls `useWizard` once
 * and hands that one object down, so the step bar, the steps and the dialogs act on the same
 * state. On a machine without the embedding capability a component card or a loading sign takes
 * the wizard's place, unless the machine is a partner's. The fullscreen review and the toast take
 * no wizard and are mounted in either case.
 */
import { ClearButton, DragOverlay, PathChip } from "@renderer/components/intake";
import { TopBar } from "@renderer/components/top-bar";
import { Button, Loading } from "@renderer/components/ui";
import { useFileDrop } from "@renderer/lib/intake/use-file-drop";
import { useShortcuts } from "@renderer/lib/keyboard/use-shortcuts";
import { useCapabilityStore } from "@renderer/stores/capability-store";
import { useIsPartnerMachine } from "@renderer/stores/remote-store";
import { Keyboard } from "lucide-react";
import { useState } from "react";
import { ExportDialogs } from "./export/export-dialogs";
import { ExportStep } from "./export/export-step";
import { FullscreenReview } from "./fullscreen/fullscreen-review";
import { KeyboardHelp } from "./review/keyboard-help";
import { ReviewToast } from "./review/review-toast";
import { keepKeysAfterClick } from "./review/use-review-keyboard";
import { ComponentCard } from "./wizard/component-card";
import { GalleryStep } from "./wizard/gallery-step";
import { LostDecisionsQuestion } from "./wizard/lost-decisions";
import { RunProgress } from "./wizard/run-progress";
import { SelfStep } from "./wizard/self-step";
import { StepBar } from "./wizard/step-bar";
import { reviewStepOf, useWizard, type Wizard } from "./wizard/use-wizard";

const STEPS = [
  { id: 1, title: "新图自去重" },
  { id: 2, title: "图库去重" },
  { id: 3, title: "导出" },
];

export function DedupePage() {
  const wizard = useWizard();
  const isRemote = useIsPartnerMachine();
  // Undefined as long as there is no status, which `content` shows as loading. An entry that is
  // present but not available brings up the component card instead.
  const embedding = useCapabilityStore(({ status }) => status?.embedding);

  function content() {
    // A partner's images are compared by the host's model.
    if (isRemote || embedding?.available) return <WizardFrame wizard={wizard} />;
    return embedding ? <ComponentCard /> : <Loading />;
  }

  return (
    <>
      {content()}
      <FullscreenReview />
      <ReviewToast />
    </>
  );
}

function WizardFrame({ wizard }: { wizard: Wizard }) {
  const { step, result, intake, isBusy } = wizard;
  const [isHelpOpen, setHelpOpen] = useState(false);
  // True only while the step on screen is the one where this result is reviewed. It switches the
  // "?" shortcut, whereas the button in the top bar opens the help on any step.
  const isReviewShown = result !== null && step === reviewStepOf(result);
  // The drop handlers sit on the outermost element and so hear drops on every step. The test for
  // step 1 keeps files dropped during gallery review or export out of the intake.
  const { isDragOver, dropProps } = useFileDrop((files) => step === 1 && intake.picker.addFromDrop(files));
  useShortcuts({ "?": () => setHelpOpen(true) }, { enabled: isReviewShown });

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only watches the clicks on the controls inside
    <div className="flex h-full flex-col" onMouseDown={keepKeysAfterClick} {...dropProps}>
      <TopBar left="图片去重" right={<TopActions wizard={wizard} onHelp={() => setHelpOpen(true)} />} />
      <StepBar steps={STEPS} current={step} maxUnlocked={wizard.maxUnlocked} onSelect={wizard.selectStep} />
      <RunProgress taskId={wizard.detection.runningTaskId} />
      {step === 1 && <SelfStep wizard={wizard} />}
      {step === 2 && <GalleryStep wizard={wizard} />}
      {step === 3 && <ExportStep wizard={wizard} />}
      <ExportDialogs wizard={wizard} />
      <LostDecisionsQuestion guard={wizard.guard} />
      <KeyboardHelp open={isHelpOpen} isReviewShown={isReviewShown} onClose={() => setHelpOpen(false)} />
      {isDragOver && step === 1 && !isBusy && <DragOverlay />}
    </div>
  );
}

function TopActions({ wizard, onHelp }: { wizard: Wizard; onHelp: () => void }) {
  // An emptied list can still have a result, and a list can be there before any result, so either
  // one alone brings up the clear button.
  const { step, result, intake, isBusy, clearAll } = wizard;
  return (
    <>
      {step === 1 && intake.sourceFolder && <PathChip prefix="来源" path={intake.sourceFolder} />}
      {(intake.items.length > 0 || result) && (
        <ClearButton
          title="清空待去重图片列表与审核结果"
          confirmMessage="确认清空待去重图片列表与审核结果？暂存的图片副本与已做的保留/排除选择将一并丢弃（原始文件不受影响）。"
          disabled={isBusy}
          onClick={clearAll}
        />
      )}
      <Button size="sm" aria-label="快捷键帮助" title="快捷键帮助 (?)" onClick={onHelp}>
        <Keyboard className="size-4" />
      </Button>
    </>
  );
}
