/*
 * Lays out the buttons and form fields in their variants, sizes and disabled states. Most stand
 * alone with fixed or default values. The number field, the slider and the segmented control are
 * controlled, so each has its own state in `Examples` and would not move without it. Form
 * callbacks only raise a toast naming the callback that fired.
 */
import {
  Button,
  Checkbox,
  FieldLabel,
  FormButtons,
  IconButton,
  InlineForm,
  NumberField,
  Radio,
  SegmentedControl,
  Select,
  Slider,
  TextArea,
  TextField,
} from "@renderer/components/ui";
import { toastInfo } from "@renderer/stores/toast-store";
import { Ellipsis, Plus, X } from "lucide-react";
import { useState } from "react";
import { Example, type ExampleFamily } from "./example";

/**
 * `Examples` can be named before its definition because function declarations are hoisted; as a
 * `const` arrow function it would throw while the module loads.
 */
export const family: ExampleFamily = { title: "Buttons and fields", Examples };

/**
 * The values widen to `string`, which matches the plain string state behind the control. One of
 * them has to be "all", the initial filter, or nothing would be selected at first.
 */
const FILTERS = [
  { value: "all", label: "全部" },
  { value: "ai", label: "交给 AI" },
  { value: "manual", label: "纯手动" },
];

/**
 * Shared by `InlineForm` and the `FormButtons` inside it, since the form can be cancelled from the
 * keyboard or by the button. Both ways should end in the same toast.
 */
const cancel = () => toastInfo("onCancel");

function Examples() {
  const [filter, setFilter] = useState("all");
  // Kept as a number; the unit is added only for display, so 2 reads "2px" through `valueText`.
  // The start value lies within the slider's range of 0 to 10.
  const [feather, setFeather] = useState(2);
  // Starts at the field's lower bound; `NumberField` is given 1 to 99.
  const [copies, setCopies] = useState(1);
  // Text fields, checkboxes and radios use `defaultValue` or `defaultChecked`, so they keep their
  // own state and need no handlers here. The two radios share the name "teach", which makes the
  // browser treat them as one group where choosing one clears the other.
  return (
    <>
      <Example name="Button" note="One primary to a view.">
        <Button variant="primary">创建店铺</Button>
        <Button>取消</Button>
        <Button variant="ghost">先随便看看</Button>
        <Button variant="danger">删除</Button>
        <Button variant="link">使用手册</Button>
        <Button variant="primary" disabled>
          创建中…
        </Button>
        <Button disabled title="请先选择图片">
          进入编辑
        </Button>
        <Button aria-pressed>整理图片</Button>
        <Button className="text-danger">清空回收站</Button>
        <Button size="sm">
          <Plus className="size-3.5" />
          新建
        </Button>
        <Button variant="primary" size="lg" pill>
          开始使用
        </Button>
      </Example>
      <Example name="IconButton">
        <IconButton icon={X} size="xs" label="关闭" />
        <IconButton icon={Ellipsis} label="更多操作" />
        <IconButton icon={Plus} size="md" label="新建" />
      </Example>
      <Example name="TextField, TextArea, FieldLabel">
        <FieldLabel label="店铺名称" className="w-48">
          <TextField placeholder="店铺名称（必填）" />
        </FieldLabel>
        <FieldLabel label="代号" className="w-24">
          <TextField invalid defaultValue="A1" className="font-mono" />
        </FieldLabel>
        <FieldLabel label="货号" className="w-48">
          <TextField disabled defaultValue="A_T_000001" />
        </FieldLabel>
        <TextArea rows={2} aria-label="备注" placeholder="备注（选填，100 字以内）" />
      </Example>
      <Example name="NumberField">
        <FieldLabel label="份数" className="w-24">
          <NumberField min={1} max={99} value={copies} onChange={setCopies} />
        </FieldLabel>
      </Example>
      <Example name="Select">
        <Select aria-label="店铺" className="w-48">
          <option>请选择店铺</option>
          <option>夏日印花（A）</option>
        </Select>
        <Select aria-label="排序方式" size="sm">
          <option>图片数多→少</option>
          <option>名称 A→Z</option>
        </Select>
        <Select aria-label="品类" disabled>
          <option>请选择品类</option>
        </Select>
      </Example>
      <Example name="Checkbox, Radio">
        <Checkbox defaultChecked>包含子文件夹</Checkbox>
        <Checkbox disabled>覆盖原图</Checkbox>
        <Radio name="teach" defaultChecked>
          用示例图教
        </Radio>
        <Radio name="teach">用一句话教</Radio>
      </Example>
      <Example name="Slider">
        <Slider
          label="羽化"
          min={0}
          max={10}
          value={feather}
          valueText={`${feather}px`}
          onChange={setFeather}
        />
      </Example>
      <Example name="InlineForm, FormButtons" note="Enter saves, Escape cancels.">
        <InlineForm className="flex gap-1" onSubmit={() => toastInfo("onSubmit")} onCancel={cancel}>
          <TextField size="sm" aria-label="名称" defaultValue="小狗" />
          <FormButtons onCancel={cancel} />
        </InlineForm>
      </Example>
      <Example name="SegmentedControl">
        <SegmentedControl label="筛选" options={FILTERS} value={filter} onChange={setFilter} />
      </Example>
    </>
  );
}
