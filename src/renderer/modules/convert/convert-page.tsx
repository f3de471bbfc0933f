import { DragOverlay } from "@renderer/components/intake";
import { useFileDrop } from "@renderer/lib/intake/use-file-drop";
import { BoardEditor } from "./board-editor";
import { ConvertPreviewSection } from "./preview-section";
import { dropMessage } from "./rules";
import { ConvertTopBar } from "./top-bar";
import { useSession } from "./use-session";
import { useSessionBleed } from "./use-session-bleed";
import { useSources } from "./use-sources";
import { useTargetChoice } from "./use-target-choice";
import { useTools } from "./use-tools";

/** First the list of images and the choice of a size; then, during a session, a board for each image. */
export function ConvertPage() {
  const { session, starting, isUnderWay, start, exit } = useSession();
  const target = useTargetChoice(isUnderWay);
  const sources = useSources(isUnderWay);
  const bleed = useSessionBleed(session);
  const tools = useTools();
  const { isDragOver, dropProps } = useFileDrop((files) => session || sources.picker.addFromDrop(files));

  return (
    <div className="flex h-full flex-col" {...dropProps}>
      <ConvertTopBar
        {...{ session, starting, target, sources, bleed }}
        onStart={() => start(target.choice, sources)}
      />
      {session ? (
        <BoardEditor
          key={session.id}
          {...{ session, bleed, tools }}
          stage={sources.stageAnew}
          onExit={exit}
        />
      ) : (
        <ConvertPreviewSection sources={sources} starting={starting} />
      )}
      {isDragOver && !session && <DragOverlay message={dropMessage(target.choice)} />}
    </div>
  );
}
