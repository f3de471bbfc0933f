import { createHash, randomBytes } from "node:crypto";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { tempDir } from "@kit/temp";
import { expect, it } from "vitest";
import { hashService } from "./content-hash";

it.each([0, 3, 2_500_000])("digests all of a file of %i bytes", async (size) => {
  const path = join(tempDir(), "design.png");
  const bytes = randomBytes(size);
  writeFileSync(path, bytes);

  expect(await hashService.sha256(path)).toBe(createHash("sha256").update(bytes).digest("hex"));
});

it("fails with the read error for a missing file and for a folder", async () => {
  await expect(hashService.sha256(join(tempDir(), "gone.png"))).rejects.toMatchObject({ code: "ENOENT" });
  await expect(hashService.sha256(tempDir())).rejects.toMatchObject({ code: "EISDIR" });
});
