/*
 * Lays out one duplicate group in full screen, so that its members can be compared and decided by
 * mouse or keyboard. The cards, the digit keys and the lightbox all write through toggleDecision,
 * and the decisions come back from the store to colour the cards and feed the count in the bottom
 * bar. Confirming the group also moves on by calling advance, which the parent supplies along with
 * goPrev. Card size is a stored preference, while the enlarged picture is local state.
 */
import { Button, SegmentedControl } from "@renderer/components/ui";
import { useStoredPreference } from "@renderer/lib/hooks/use-stored-preference";
import { UNDO_KEYS } from "@renderer/lib/keyboard/key-names";
import { unlessHeld, useShortcuts } from "@renderer/lib/keyboard/use-shortcuts";
import { useState } from "react";
import { RecommendedIcon } from "../review/decision-marks";
import { unlessOnButton } from "../review/use-review-keyboard";
import { leaveFullscreen } from "../review/use-review-navigation";
import { describeSimilarity } from "../rules";
import { countUndecided } from "../store/decisions";
import { review, toggleDecision, useReviewStore } from "../store/review-store";
import { FullThumb, NUMBERED_CARDS } from "./full-thumb";
import { GroupHeader, type GroupViewProps } from "./group-header";
import { ItemLightbox } from "./item-lightbox";

/** All below the 320 pixels of a thumbnail. */
const CARD_EDGES_PX = { S: 160, M: 220, L: 280 };
/**
 * The tuple is const so that each value keeps its literal type. A stored size checked against this
 * list can then index CARD_EDGES_PX directly.
 */
const SIZES = (["S", "M", "L"] as const).map((value) => ({
  value,
  label: value,
  title: `卡片尺寸 ${value}（${CARD_EDGES_PX[value]}px）`,
}));

const KEYS = "数字键 1-9 保留 · A 全保留 · Enter 确认本组 · ←/→ 切组 · 双击图片看大图 · Esc 返回";

export function SelfFullscreen({ group, position, goPrev, advance }: GroupViewProps) {
  const { id, items, recommendation } = group;
  // Selects this group's decisions alone. There may be no entry for the group yet, hence the
  // optional access where a card reads its own.
  const decisions = useReviewStore((state) => state.decisions[id]);
  const [size, setSize] = useStoredPreference(
    "dedupe.selfThumbSize",
    (stored) => SIZES.find(({ value }) => value === stored)?.value ?? "M",
  );
  // Index into items of the picture shown in the lightbox, or null when it is closed. The lightbox
  // moves it through onIndexChange.
  const [enlarged, setEnlarged] = useState<number | null>(null);

  const keepAll = () => review().keepAll(id);
  // Confirms first and then moves on. The right arrow calls advance alone, so it leaves the group
  // without confirming it.
  const confirm = () => {
    review().confirmGroup(id);
    advance();
  };
  // Keys count from 1 and items from 0, so "3" acts on items[2]. Members past NUMBERED_CARDS get
  // no digit and are decided on their card or in the lightbox.
  const digitKeys = items
    .slice(0, NUMBERED_CARDS)
    .map((item, index) => [index + 1, unlessHeld(() => toggleDecision(id, item.id, "KEEP"))]);
  // A focused button already answers Enter with a click of its own. Without unlessOnButton, Enter
  // on the keep-all button could keep everything and confirm the group in one press.
  useShortcuts({
    ...Object.fromEntries(digitKeys),
    a: unlessHeld(keepAll),
    Enter: unlessOnButton(confirm),
    ArrowLeft: goPrev,
    ArrowRight: advance,
  });

  return (
    <>
      <GroupHeader group={group} position={position} keys={KEYS}>
        <span className="text-xs text-gray-400">{`相似度 ${describeSimilarity(group)}`}</span>
        <span className="-mr-1 text-xs text-gray-400">卡片</span>
        <SegmentedControl label="卡片尺寸" options={SIZES} value={size} onChange={setSize} />
      </GroupHeader>
      <div className="flex min-h-0 flex-1 flex-col items-center justify-center-safe gap-6 overflow-y-auto p-6">
        {recommendation && (
          <p className="flex items-center gap-1 text-xs text-gray-400">
            <RecommendedIcon />
            {`系统提示：${recommendation.reason.join("、")}（仅供参考，请逐张判断）`}
          </p>
        )}
        <div className="flex flex-wrap justify-center gap-6">
          {items.map((item, index) => (
            <FullThumb
              key={item.id}
              item={item}
              index={index}
              edgePx={CARD_EDGES_PX[size]}
              decision={decisions?.[item.id]}
              isRecommended={item.id === recommendation?.keepItemId}
              onToggle={(decision) => toggleDecision(id, item.id, decision)}
              onEnlarge={() => setEnlarged(index)}
            />
          ))}
        </div>
      </div>
      <BottomBar undecided={countUndecided(group, decisions)} onKeepAll={keepAll} onConfirm={confirm} />
      {enlarged !== null && (
        <ItemLightbox
          group={group}
          index={enlarged}
          onIndexChange={setEnlarged}
          onClose={() => setEnlarged(null)}
        />
      )}
    </>
  );
}

interface BottomBarProps {
  /**
   * Members without a decision, which confirming will exclude. At 2 the bar warns that 2 pictures
   * would go, and at 0 the warning disappears.
   */
  undecided: number;
  onKeepAll: () => void;
  onConfirm: () => void;
}

/**
 * The empty side columns share the remaining width equally, so the buttons stay centred whether or
 * not the warning is there.
 */
function BottomBar({ undecided, onKeepAll, onConfirm }: BottomBarProps) {
  return (
    <footer className="grid shrink-0 grid-cols-[1fr_auto_1fr] items-center gap-4 border-t bg-raised px-6 py-3 text-xs">
      <p className="text-warning">{undecided > 0 && `确认本组将排除未决策的 ${undecided} 张`}</p>
      <div className="flex gap-2">
        <Button title="组内全部图片标记为保留" onClick={onKeepAll}>
          全部保留 (A)
        </Button>
        <Button variant="primary" title="未决策项将被排除" onClick={onConfirm}>
          确认本组 (Enter)
        </Button>
        <Button onClick={leaveFullscreen}>返回列表 (Esc)</Button>
      </div>
      <p className="text-right text-gray-500">{`${UNDO_KEYS} 撤销`}</p>
    </footer>
  );
}
