import { DownloadProgressBar, useDownloadStore } from "@renderer/components/download";
import { Select, TextField } from "@renderer/components/ui";
import { type ReactNode, useState } from "react";
import { Section } from "../layout";
import { AiButton, SecondaryButton } from "../widgets";

type Model = { id: string; label: string };

interface ModelFileSectionProps {
  kind: "superres" | "removebg";
  title: string;
  path: string;
  placeholder: string;
  models: readonly [Model, ...Model[]];
  onPick: () => void;
  onDownload: (modelId: string) => void;
  children?: ReactNode;
}

/** A model file that is downloaded from the built-in list or picked by hand. */
export function ModelFileSection(props: ModelFileSectionProps) {
  const { kind, title, path, placeholder, models, onPick, onDownload, children } = props;
  const [modelId, setModelId] = useState(models[0].id);
  const download = useDownloadStore((downloads) => downloads[kind]);

  return (
    <Section title={title}>
      <div className="grid grid-cols-[minmax(0,1fr)_auto] gap-2">
        <TextField
          readOnly
          aria-label="组件文件"
          title={path}
          className="bg-sunken"
          placeholder={placeholder}
          value={path}
        />
        <SecondaryButton onClick={onPick}>手动选择</SecondaryButton>
        <Select
          aria-label="内置组件"
          disabled={!!download}
          value={modelId}
          onChange={(event) => setModelId(event.target.value)}
        >
          {models.map(({ id, label }) => (
            <option key={id} value={id}>
              {label}
            </option>
          ))}
        </Select>
        <AiButton disabled={!!download} onClick={() => onDownload(modelId)}>
          {download ? "下载中…" : "下载所选组件"}
        </AiButton>
      </div>
      <DownloadProgressBar progress={download?.progress ?? null} />
      {children}
    </Section>
  );
}
