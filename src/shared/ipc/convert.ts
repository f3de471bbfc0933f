import type { AutoAlignTarget, PrintRegion } from "@shared/auto-align";
import type {
  BoardItem,
  ClipTemplate,
  ConvertExportParams,
  ConvertSession,
  ConvertSizePreset,
  ConvertStartParams,
  ConvertTemplatePickResult,
  ConvertTemplateUploadParams,
  PixelSize,
  SegmentCapability,
} from "@shared/types";
import type { DownloadedModel, Nothing } from "./results";

export interface ConvertChannels {
  "convert:start-session": { args: [ConvertStartParams]; result: ConvertSession };
  "convert:preset-size": {
    args: [{ storeId: number; categoryId: number }];
    result: ConvertSizePreset | null;
  };
  "convert:session": { args: [{ sessionId: string }]; result: ConvertSession | null };
  "convert:update-session": { args: [{ sessionId: string; items: BoardItem[] }]; result: Nothing };
  "convert:export": { args: [ConvertExportParams]; result: { taskId: string } };
  "convert:cleanup": { args: [{ sessionId: string }]; result: Nothing };
  /** Where alignment puts the print: the whole canvas, or the box around a template's opaque area. */
  "convert:align-target": {
    args: [{ target: PixelSize; templateId?: number }];
    result: { targetRect: AutoAlignTarget };
  };
  /** Empty unless the category has a preset size. */
  "convert:template-list": { args: [{ storeId: number; categoryId: number }]; result: ClipTemplate[] };
  "convert:template-pick": { args: []; result: ConvertTemplatePickResult | null };
  "convert:template-upload": { args: [ConvertTemplateUploadParams]; result: ClipTemplate };
  "convert:template-delete": { args: [{ id: number }]; result: Nothing };

  "segment:capability": { args: []; result: SegmentCapability };
  "segment:download-model": { args: []; result: DownloadedModel };
  /**
   * One brush stroke in proxy pixels; strokes add up until the image changes or "segment:pick-reset".
   * Without a region, `reasons` holds "no-component" (no print touched) or "oversized".
   */
  "segment:region": {
    args: [
      { proxyPath: string; points: { x: number; y: number; label: 0 | 1 }[]; targetRect: AutoAlignTarget },
    ];
    result: { region: PrintRegion | null; confidence: number; reasons: string[] };
  };
  "segment:pick-reset": { args: []; result: Nothing };
}
