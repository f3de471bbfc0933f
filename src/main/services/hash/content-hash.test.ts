import { createHash, randomBytes } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";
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

it("copies a file as it digests it, but never over another", async () => {
  const [path, copyPath] = [join(tempDir(), "design.png"), join(tempDir(), "copy.png")];
  const bytes = randomBytes(2_500_000);
  writeFileSync(path, bytes);

  const digest = await hashService.copyAndDigest(path, copyPath);
  writeFileSync(path, "other");

  await expect(hashService.copyAndDigest(path, copyPath)).rejects.toMatchObject({ code: "EEXIST" });
  expect(digest).toEqual({ hash: createHash("sha256").update(bytes).digest("hex"), sizeBytes: bytes.length });
  expect(readFileSync(copyPath).equals(bytes)).toBe(true);
});

it("fails with the read error for a missing file and for a folder", async () => {
  await expect(hashService.sha256(join(tempDir(), "gone.png"))).rejects.toMatchObject({ code: "ENOENT" });
  await expect(hashService.sha256(tempDir())).rejects.toMatchObject({ code: "E_FS_BAD_PATH" });
});

it("gives each of many files hashed at once its own answer", async () => {
  const contents = Array.from({ length: 40 }, (_, index) => randomBytes((40 - index) * 10_000));
  const folder = tempDir();

  const hashes = contents.map((bytes, index) => {
    const path = join(folder, `${index}.png`);
    if (index % 5 > 0) writeFileSync(path, bytes);
    return hashService.sha256(path).catch(() => "missing");
  });

  expect(await Promise.all(hashes)).toEqual(
    contents.map((bytes, index) =>
      index % 5 > 0 ? createHash("sha256").update(bytes).digest("hex") : "missing",
    ),
  );
});
