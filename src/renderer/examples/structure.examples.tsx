/*
 * Demonstrates choosing and creating stores, categories and groups, and the small form pieces that
 * go with them. One chosen place is held at the top and handed down to the pickers and to the
 * creation panel, which both report a new place back up. The panel shown depends on how deep that
 * place goes. After a creation the pickers and the panel are mounted afresh, so that their lists
 * include the new entry. The form pieces keep their own state and stand outside that remount, so
 * what was typed in them survives.
 */
import { FolderPicker } from "@renderer/components/folder-picker";
import {
  CategoryCreatePanel,
  CodeInput,
  CodePreview,
  CoverPicker,
  GroupCreatePanel,
  OptionalNumber,
  type PickerValue,
  RemarkField,
  StoreCategoryGroupPicker,
  StoreCategorySelect,
  StoreCreatePanel,
  useStoreCategories,
} from "@renderer/components/structure";
import { Button, Dialog } from "@renderer/components/ui";
import { toastInfo } from "@renderer/stores/toast-store";
import { Fragment, useState } from "react";
import { Example, type ExampleFamily } from "./example";

export const family: ExampleFamily = { title: "Stores, categories and groups", Examples };

/**
 * The starting place, and the one that cancelling returns to. With all three ids null, the panel
 * for a new store is shown.
 */
const NOWHERE: PickerValue = { storeId: null, categoryId: null, groupId: null };

function Examples() {
  const [place, setPlace] = useState(NOWHERE);
  // Used as the `key` of the fragment below. A new number makes React discard the pickers and the
  // panel and mount them again, which is what loads their lists anew.
  const [creations, setCreations] = useState(0);
  // Selects the new entry as well as reloading. Without the second step the place would hold an id
  // that the lists loaded earlier do not contain.
  const showCreated = (created: PickerValue) => {
    setPlace(created);
    setCreations(creations + 1);
  };

  return (
    <>
      {/* The pickers load their lists when they are mounted. */}
      <Fragment key={creations}>
        <Pickers place={place} onChange={setPlace} />
        <Example
          name="StoreCreatePanel, CategoryCreatePanel, GroupCreatePanel"
          note="The panel for the level below the place chosen above. It writes to the open library."
        >
          <PanelBelow place={place} onCreated={showCreated} onCancel={() => setPlace(NOWHERE)} />
        </Example>
      </Fragment>
      <FormPieces />
    </>
  );
}

/**
 * Each picker here shows and changes the same place, so a choice in one appears in the others. The
 * separate select reports one level at a time, and the levels below must then be cleared: a new
 * store drops category and group, a new category drops the group. Otherwise a category of the old
 * store would stay chosen under the new one.
 */
function Pickers({ place, onChange }: { place: PickerValue; onChange: (place: PickerValue) => void }) {
  const [inDialog, setInDialog] = useState(false);
  return (
    <>
      <Example name="StoreCategoryGroupPicker" note="In a row, and stacked in a dialog.">
        <section aria-label="Picker" className="w-full">
          <StoreCategoryGroupPicker value={place} onChange={onChange} />
        </section>
        <Button onClick={() => setInDialog(true)}>选择位置…</Button>
        <Dialog open={inDialog} title="选择位置" onClose={() => setInDialog(false)}>
          <div className="px-5 pb-5">
            <StoreCategoryGroupPicker layout="stack" value={place} onChange={onChange} />
          </div>
        </Dialog>
      </Example>
      <Example name="StoreCategorySelect">
        <StoreCategorySelect
          {...place}
          onStoreChange={(storeId) => onChange({ ...NOWHERE, storeId })}
          onCategoryChange={(categoryId) => onChange({ ...place, categoryId, groupId: null })}
        />
      </Example>
    </>
  );
}

interface PanelBelowProps {
  place: PickerValue;
  onCreated: (place: PickerValue) => void;
  onCancel: () => void;
}

/**
 * Picks the panel by going down the levels: no store id gives the store panel, a store without a
 * known category gives the category panel, and both together give the group panel. The place holds
 * only ids, so the codes and names that the panels need are looked up in the loaded lists.
 */
function PanelBelow({ place, onCreated, onCancel }: PanelBelowProps) {
  const { stores, categories } = useStoreCategories(place.storeId);
  const store = stores.find(({ id }) => id === place.storeId);
  const category = categories.find(({ id }) => id === place.categoryId);
  // Fills in the one level that was created and keeps those above it. With store 3 chosen, a new
  // category 7 yields store 3, category 7 and no group, and the group panel comes next.
  const callbacks = (level: keyof PickerValue) => ({
    onCreated: (id: number) => onCreated({ ...place, [level]: id }),
    onCancel,
  });

  if (place.storeId === null) return <StoreCreatePanel {...callbacks("storeId")} />;
  // A store is chosen but is not in the list, as before the list has arrived. Nothing is drawn,
  // because its code and name are not known.
  if (!store) return null;
  const inStore = { storeId: store.id, storeCode: store.code };
  // Also true when a category id is set but the list does not hold it, not only when none is
  // chosen.
  if (!category)
    return <CategoryCreatePanel {...inStore} storeName={store.name} {...callbacks("categoryId")} />;
  return (
    <GroupCreatePanel
      {...inStore}
      categoryId={category.id}
      categoryCode={category.code}
      contextLabel={`${store.name} / ${category.name}`}
      {...callbacks("groupId")}
    />
  );
}

function FormPieces() {
  const [code, setCode] = useState("A1");
  const [width, setWidth] = useState("");
  const [remark, setRemark] = useState("");
  const [folder, setFolder] = useState("");
  // Shared by the three cover pickers. Picking and clearing only raise a toast, so the covers
  // shown never change.
  const cover = {
    pickTitle: "点击选择封面图",
    onPick: () => toastInfo("onPick"),
    onClear: () => toastInfo("onClear"),
  };

  return (
    <>
      <Example
        name="CoverPicker, CodeInput, CodePreview, OptionalNumber, RemarkField"
        note="No cover, busy, and a cover whose file is gone."
      >
        <CoverPicker path={null} {...cover} />
        <CoverPicker path={null} busy {...cover} />
        <CoverPicker path="/gone/cover.png" {...cover} />
        <CodeInput value={code} onChange={setCode} />
        <CodePreview parts={["A", "T", code]} dropEmptyTail />
        <OptionalNumber aria-label="像素" value={width} onChange={setWidth} />
        <RemarkField value={remark} onChange={setRemark} />
      </Example>
      <Example name="FolderPicker">
        <FolderPicker value={folder} onChange={setFolder} />
      </Example>
    </>
  );
}
