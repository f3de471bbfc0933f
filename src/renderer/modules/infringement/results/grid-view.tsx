import { OnPicture } from "@renderer/components/pictures";
import { Badge } from "@renderer/components/ui";
import type { InfringementResultItem } from "@shared/types";
import { ConclusionChip, CoverageChip, ReviewText } from "./chips";
import { ResultTile, TileGrid } from "./tile-grid";
import type { Selection } from "./use-selection";

export function GridView({ items, selection }: { items: InfringementResultItem[]; selection: Selection }) {
  return (
    <TileGrid items={items} minColumnPx={172} captionPx={80}>
      {(item) => <GridCard key={item.path} item={item} selection={selection} />}
    </TileGrid>
  );
}

function GridCard({ item, selection }: { item: InfringementResultItem; selection: Selection }) {
  const { sha256, findings, signals } = item;
  const note = findings.length > 0 ? `${findings.length} 项命中` : signals.length > 0 && "提示";

  return (
    <ResultTile
      item={item}
      ticked={selection.isOn ? selection.shas.has(sha256) : undefined}
      onClick={selection.isOn ? () => selection.toggle(sha256) : undefined}
      topRight={
        note && (
          <OnPicture>
            <Badge tone={findings.length > 0 ? "danger" : "warning"}>{note}</Badge>
          </OnPicture>
        )
      }
    >
      <div className="flex gap-1">
        <ConclusionChip conclusion={item.conclusion} />
        <CoverageChip coverage={item.coverage} />
      </div>
      <div className="flex gap-1 *:first:mr-auto">
        <ReviewText review={item.review} />
        {item.fromCache && <Badge>沿用</Badge>}
        {item.cloudCalled && <Badge>云审</Badge>}
      </div>
    </ResultTile>
  );
}
