/*
 * Shows the picture components in fixed states, so that each look can be seen without a library.
 * The first example sets four tiles side by side: one that can be ticked, one current and dimmed,
 * one whose picture has no source, and one whose file path leads nowhere. The second opens a
 * viewer that steps through numbers kept in local state. The two examples share a sample picture
 * but no state.
 */
import { FilePicture, OnPicture, Picture, PictureTile, PictureViewer } from "@renderer/components/pictures";
import { Badge, Button } from "@renderer/components/ui";
import sampleImage from "@renderer/icon.svg";
import { useState } from "react";
import { Example, type ExampleFamily } from "./example";

/**
 * `Examples` can be named above its declaration because function declarations are hoisted; a
 * `const` arrow function would fail here when the module loads.
 */
export const family: ExampleFamily = { title: "Pictures", Examples };

/**
 * One element can stand in several tiles and in the viewer, since React elements are only
 * descriptions and each place mounts its own.
 */
const PICTURE = <Picture src={sampleImage} className="size-full" />;
const VIEWED_COUNT = 3;

function Examples() {
  const [ticked, setTicked] = useState(true);
  // Counts from 1, and null means that the viewer is closed. At 1 there is no `onPrevious` and at
  // 3 no `onNext`, so the number stays within 1 to `VIEWED_COUNT`.
  const [viewed, setViewed] = useState<number | null>(null);

  return (
    <>
      <Example
        name="PictureTile, Picture, FilePicture, OnPicture, MissingThumb, UnreadableThumb"
        note="Ticked, current, loading and gone."
      >
        <div className="grid w-full grid-cols-4 gap-3">
          <PictureTile
            label="A_T_000001"
            picture={PICTURE}
            ticked={ticked}
            topLeft={
              <OnPicture>
                <Badge tone="reuse">复用</Badge>
              </OnPicture>
            }
            topRight={
              <OnPicture>
                <Badge tone="warning">建议抽查</Badge>
              </OnPicture>
            }
            onClick={() => setTicked(!ticked)}
          >
            A_T_000001
          </PictureTile>
          <PictureTile label="A_T_000002" picture={PICTURE} current dimmed>
            A_T_000002
          </PictureTile>
          <PictureTile label="A_T_000003" picture={<Picture className="size-full" />}>
            A_T_000003
          </PictureTile>
          <PictureTile label="gone.png" picture={<FilePicture path="/gone/gone.png" className="size-full" />}>
            gone.png
          </PictureTile>
        </div>
      </Example>
      <Example name="PictureViewer">
        <Button onClick={() => setViewed(1)}>查看大图</Button>
        {viewed !== null && (
          <PictureViewer
            title="小狗.png"
            note={`${viewed} / ${VIEWED_COUNT}`}
            onPrevious={viewed > 1 ? () => setViewed(viewed - 1) : undefined}
            onNext={viewed < VIEWED_COUNT ? () => setViewed(viewed + 1) : undefined}
            onClose={() => setViewed(null)}
          >
            {PICTURE}
          </PictureViewer>
        )}
      </Example>
    </>
  );
}
