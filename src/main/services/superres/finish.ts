import { openRaster, type Raster, stretchRaster, toRaster } from "@main/lib/raster";
import type { SuperResMode, SuperResScale } from "@shared/types";

const SHARPEN_SIGMA = 0.6;

/**
 * Makes the result from the colours that a model or a service returned, at whatever size. Neither knows
 * transparency, so the input's own alpha is stretched and put back.
 */
export async function finishUpscale(
  colours: Raster,
  input: Raster,
  scale: SuperResScale,
  mode: SuperResMode,
): Promise<Buffer> {
  const size = { width: input.width * scale, height: input.height * scale };
  let sized = await stretchRaster(colours, size);
  if (mode === "enhance") sized = await toRaster(openRaster(sized).sharpen({ sigma: SHARPEN_SIGMA }));

  const picture = openRaster(sized);
  if (input.channels === 4) {
    const alpha = await toRaster(openRaster(input).extractChannel("alpha"));
    const { data } = await stretchRaster(alpha, size, "cubic");
    picture.joinChannel(Buffer.from(data.buffer, data.byteOffset, data.length), {
      raw: { ...size, channels: 1 },
      limitInputPixels: false,
    });
  }
  return picture.png().toBuffer();
}
