/*
 * Runs the shared settings service against a test database and a test shell, and compares three
 * views of one write: what the service gives back, what the table holds as raw text, and which
 * files contain the key in readable form. Tests put rows in directly, then go through the service
 * and look at the table again. The service outlives the single test, so its decoded copy has to
 * notice a changed row, a rollback or another connection by itself. Switching `secretsAvailable`
 * plays a secret store that goes away and comes back.
 */
import { openTestDb, rowsOf } from "@kit/db";
import { filesContaining } from "@kit/files-containing";
import { testShell } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { dbService } from "@main/services/db";
import { EMPTY_CONFIG } from "@shared/constants";
import type { AppSettings } from "@shared/types";
import { describe, expect, it, vi } from "vitest";
import { DEFAULT_SETTINGS, settingsService } from "./index";
import { encryptSecret } from "./secret-box";

/**
 * Two of its 16 characters take three bytes each in UTF-8, so the round trip through encryption
 * and base64 also covers text beyond ASCII.
 */
const KEY = "sk-密钥-0123456789";
const configs = { aliyun: { ...EMPTY_CONFIG, apiKey: KEY, modelName: "m" } };
/**
 * Both access fields contain the key, so leaving either one unencrypted would show up in the file
 * search.
 */
const moderation = {
  ...DEFAULT_SETTINGS.infringementCloudConfig,
  accessKeyId: `id ${KEY}`,
  accessKeySecret: KEY,
};

/**
 * Rows go in as raw text, past the checks and the encryption of `update`, which is how damaged and
 * plain values get into the table.
 */
function openWith(rows: Record<string, string> = {}): void {
  openTestDb({ settings: Object.entries(rows).map(([key, value]) => ({ key, value })) });
}

/**
 * Reads the table without the service, so that ciphertext and untouched rows show as they are
 * stored.
 */
const storedRows = (): Record<string, string> =>
  Object.fromEntries(rowsOf(dbService, "settings").map(({ key, value }) => [key, value]));
const filesWithKey = () => filesContaining(testShell().info.userDataDir, KEY);

describe("reading", () => {
  it("gives the defaults for an empty table", () => {
    openWith();

    // The count notices a field that was added or lost; the match below it looks just at the
    // fields it names.
    expect(Object.keys(settingsService.getAll())).toHaveLength(32);
    expect(settingsService.getAll()).toMatchObject({
      libraryRoot: "",
      thresholdHard: 0.92,
      phashNearThreshold: 6,
      embeddingModelId: "clip-b32q",
      infringementCloudConfig: { accessKeyId: "", services: ["aigcViolationDetection", "advertisingCheck"] },
      serverModeEnabled: false,
    });
    // Defaults are filled in while decoding and are not written back.
    expect(storedRows()).toEqual({});
  });

  // Several of these would pass a looser parser: `Number` takes "" for 0 and "Infinity" for a
  // number, and "true" is truthy, while a flag is on only for "1".
  it.each([
    ["server_mode_port", "abc"],
    ["top_k", "Infinity"],
    ["threshold_hard", ""],
    ["server_mode_enabled", "true"],
    ["embedding_cloud_configs", "[1]"],
    ["embedding_cloud_configs", '{"aliyun":null}'],
    ["superres_cloud_configs", "{broken"],
    ["infringement_cloud_config", '{"services":[]}'],
    ["unknown_row", "1"],
  ])("takes %s = %j for the default and leaves the row alone", (key, value) => {
    openWith({ [key]: value });

    expect([settingsService.getAll(), storedRows()]).toEqual([DEFAULT_SETTINGS, { [key]: value }]);
  });

  it("decrypts once after each write, not at each read", () => {
    openWith();
    settingsService.update({ embeddingCloudConfigs: configs });
    const decrypt = vi.spyOn(testShell().secrets, "decrypt");

    // Even a write to an unrelated row drops the cached map, so the first read decodes all rows
    // again and decrypts the one stored key; the next two reads find the same map and reuse the
    // result.
    settingsService.set("phash_exact_threshold", "3");
    const reads = [1, 2, 3].map(() => settingsService.getAll().phashExactThreshold);

    expect([reads, decrypt.mock.calls.length]).toEqual([[3, 3, 3], 1]);
  });

  // Readers share one decoded object until the next write, so a change made by one of them would
  // reach the others.
  it("lets no reader change what the others see", () => {
    openWith();

    expect(() => settingsService.getAll().infringementCloudConfig.services.push("x")).toThrow(TypeError);
  });

  // `update` decodes the uncommitted "light" before the throw. Rows read inside a transaction are
  // not cached, so the next read fetches a new map, sees that the decoded copy came from another
  // one, and gives "dark" again.
  it("forgets a write that was rolled back, and a database that was closed", () => {
    openWith({ theme: "dark" });
    const abandonedWrite = () => {
      settingsService.update({ theme: "light" });
      throw new Error("abandoned");
    };

    expect(() => dbService.transaction(abandonedWrite)).toThrow("abandoned");
    expect(settingsService.getAll().theme).toBe("dark");

    // The new connection alone makes the cached rows invalid; no write is needed.
    dbService.init(tempDir());
    expect(settingsService.getAll().theme).toBe("system");
  });
});

describe("a patch", () => {
  it("stores exactly the writable fields that it carries", () => {
    openWith();
    // The grey threshold lies above the hard one and is still accepted: each value is checked
    // against its own range, not against the other. The space at the end of the path is kept as
    // well.
    const values = {
      libraryRoot: "/图库 ",
      thresholdHard: 0.9,
      thresholdGray: 0.95,
      serverModeEnabled: true,
    };
    // Typed as `object` to get unknown and wrongly typed fields past the compiler. "20.0" is
    // parsed to 20 and stored as "20"; the last three fields leave no row.
    const patch: object = {
      ...values,
      topK: "20.0",
      phashExactThreshold: 9,
      theme: undefined,
      remoteToken: "x",
    };

    expect(settingsService.update(patch)).toEqual({ ...DEFAULT_SETTINGS, ...values, topK: 20 });
    expect(storedRows()).toEqual({
      library_root: "/图库 ",
      threshold_hard: "0.9",
      threshold_gray: "0.95",
      top_k: "20",
      server_mode_enabled: "1",
    });
  });

  // The last case expects a message without the received value, because what was typed in place of
  // the credentials may itself be a secret.
  it.each<[keyof AppSettings, unknown, string]>([
    ["serverModePort", 80, " 1024~65535 之间的整数（收到 80）"],
    ["serverModePort", 70000, " 1024~65535 之间的整数（收到 70000）"],
    ["topK", 0, " 1~1000 之间的整数（收到 0）"],
    ["jpgQuality", 90.5, " 1~100 之间的整数（收到 90.5）"],
    ["thresholdHard", 1.5, " 0~1 之间的数值（收到 1.5）"],
    ["thresholdHard", "", " 0~1 之间的数值（收到 ）"],
    ["thresholdGray", null, " 0~1 之间的数值（收到 null）"],
    ["theme", "neon", " system / dark / light 之一（收到 neon）"],
    ["riskLibraryRoot", null, "文本（收到 null）"],
    ["embeddingCloudConfigs", KEY, "对象"],
  ])("with %s = %j is refused as a whole", (name, value, expected) => {
    openWith();

    // The valid `libraryRoot` comes along to show that a field that passes is not written when
    // another one fails.
    expect(() => settingsService.update({ libraryRoot: "/图库", [name]: value })).toThrow(
      expect.objectContaining({ code: "E_PARAM", message: `${name} 必须是${expected}` }),
    );
    expect(storedRows()).toEqual({});
  });
});

describe("secrets", () => {
  it("come back in plain text and reach no file that way", () => {
    openWith();
    const patch = {
      embeddingCloudConfigs: configs,
      superresCloudConfigs: configs,
      infringementCloudConfig: moderation,
    };

    settingsService.setSecret("remote_token", KEY);

    expect(settingsService.update(patch)).toMatchObject(patch);
    expect(settingsService.getSecret("remote_token")).toBe(KEY);
    // Only the filled `apiKey` changes. The empty `apiSecret` stays "", since encryption passes
    // empty text through, and the model name is stored readable.
    expect(JSON.parse(storedRows().embedding_cloud_configs!)).toEqual({
      aliyun: { ...configs.aliyun, apiKey: expect.stringMatching(/^enc1:[A-Za-z0-9+/]+=*$/) },
    });
    expect(filesWithKey()).toEqual([]);
  });

  it("are never encrypted twice", () => {
    const stored = encryptSecret(KEY);

    expect(encryptSecret(stored)).toBe(stored);
  });

  // Both values carry the prefix, so they count as encrypted already and no read tries to write
  // them back. The failed decryption turns into "" in the result alone.
  it("read as not set when they cannot be decrypted, and stay stored", () => {
    const rows = { remote_token: "enc1:!!", embedding_cloud_configs: '{"aliyun":{"apiKey":"enc1:AAAA"}}' };
    openWith(rows);

    expect(settingsService.getSecret("remote_token")).toBe("");
    expect(settingsService.getAll().embeddingCloudConfigs).toEqual({ aliyun: { apiKey: "", apiSecret: "" } });
    expect(storedRows()).toEqual(rows);
  });

  // Encryption happens while the patch is turned into rows, before the first write, so its failure
  // also keeps `libraryRoot` out of the table. Clearing works because "" needs no encryption.
  it("cannot be saved without the secret store, but can be cleared", () => {
    openWith();
    testShell().secretsAvailable = false;
    const refusal = expect.objectContaining({ code: "E_STATE" });

    expect(() =>
      settingsService.update({ libraryRoot: "/图库", infringementCloudConfig: moderation }),
    ).toThrow(refusal);
    expect(() => settingsService.setSecret("server_mode_token", KEY)).toThrow(refusal);
    settingsService.setSecret("remote_token", "");

    expect(storedRows()).toEqual({ remote_token: "" });
  });

  it("read as empty only for as long as the secret store is away", () => {
    openWith({ embedding_cloud_configs: JSON.stringify({ aliyun: { apiKey: encryptSecret(KEY) } }) });

    // The row stays the same between the two reads. The second one decodes again because a result
    // made without the secret store is not marked as final.
    const keys = [false, true].map((available) => {
      testShell().secretsAvailable = available;
      return settingsService.getAll().embeddingCloudConfigs.aliyun?.apiKey;
    });

    expect(keys).toEqual(["", KEY]);
  });
});

describe("a save that carries secrets as empty", () => {
  // A function, so that `encryptSecret` runs within a test and not while the tests are being
  // collected.
  const stored = () => ({
    embedding_cloud_configs: JSON.stringify({ aliyun: { apiKey: encryptSecret(KEY), modelName: "m" } }),
    infringement_cloud_config: JSON.stringify({ accessKeyId: encryptSecret("id") }),
  });

  /** As the pages do it: the record that they were given, with one other field changed. */
  function saveOther({ embeddingCloudConfigs, infringementCloudConfig }: AppSettings): void {
    const aliyun = { ...EMPTY_CONFIG, ...embeddingCloudConfigs.aliyun, modelName: "other" };
    settingsService.update({ embeddingCloudConfigs: { aliyun }, infringementCloudConfig });
  }
  const secrets = ({ embeddingCloudConfigs, infringementCloudConfig }: AppSettings) => [
    embeddingCloudConfigs.aliyun?.apiKey,
    infringementCloudConfig.accessKeyId,
  ];

  // `update` judges an empty secret by what was last given out, not by what can be read now. With
  // the store back before the save, a fresh read would count the key as shown, and the "" from the
  // page would delete it. Instead the stored ciphertext is carried over unchanged.
  it.each([false, true])(
    "keeps those that could not be read, also when they can be by now: %s",
    async (isBack) => {
      openWith(stored());
      const onSecretsBack = vi.fn();
      settingsService.onSecretsBack = onSecretsBack;
      testShell().secretsAvailable = false;
      const shown = settingsService.getAll();
      testShell().secretsAvailable = isBack;

      saveOther(shown);

      testShell().secretsAvailable = true;
      expect([secrets(shown), secrets(settingsService.getAll())]).toEqual([
        ["", ""],
        [KEY, "id"],
      ]);
      expect(settingsService.getAll().embeddingCloudConfigs.aliyun?.modelName).toBe("other");
      // The callback is queued as a microtask by the first complete read after an incomplete one,
      // so the test has to yield once before it counts the calls.
      await Promise.resolve();
      expect(onSecretsBack).toHaveBeenCalledOnce();
    },
  );

  // Here the key was given out in plain text, so an empty value means removal. The moderation
  // secret is not in the patch and keeps its row.
  it("removes one that was shown", () => {
    openWith(stored());
    const { embeddingCloudConfigs } = settingsService.getAll();

    settingsService.update({
      embeddingCloudConfigs: { aliyun: { ...embeddingCloudConfigs.aliyun!, apiKey: "" } },
    });

    expect(secrets(settingsService.getAll())).toEqual(["", "id"]);
  });
});

describe("what earlier versions stored", () => {
  // One filled row out of four is enough for a fold, as `superres_api_secret` shows; the others
  // become "". No case names a superres provider, so that entry falls to "volcengine". The same
  // read then encrypts the new maps.
  it.each([
    [{ embedding_provider: "aliyun" }, "aliyun"],
    [{ embedding_provider: "local-clip-onnx" }, "local-clip-onnx"],
    [{}, "volcengine"],
  ])("folds flat credentials beside %j into the entry %s", (providerRow, provider) => {
    openWith({ ...providerRow, embedding_api_key: KEY, embedding_model_name: "m", superres_api_secret: "s" });

    expect(settingsService.getAll()).toMatchObject({
      embeddingCloudConfigs: { [provider]: configs.aliyun },
      superresCloudConfigs: { volcengine: { ...EMPTY_CONFIG, apiSecret: "s" } },
    });
    expect(storedRows()).toEqual({
      ...providerRow,
      embedding_cloud_configs: expect.stringContaining('"apiKey":"enc1:'),
      superres_cloud_configs: expect.stringContaining('"apiSecret":"enc1:'),
    });
  });

  // The text "{}" is not empty, so the map counts as present even without entries, and the old key
  // is neither merged nor deleted.
  it("leaves flat credentials alone beside a provider map", () => {
    const rows = { embedding_api_key: "old", embedding_cloud_configs: "{}" };
    openWith(rows);

    expect([settingsService.getAll(), storedRows()]).toEqual([DEFAULT_SETTINGS, rows]);
  });

  const readKey = () => settingsService.getAll().embeddingCloudConfigs.volcengine?.apiKey;

  it.each<[string, string, () => string | undefined]>([
    ["embedding_api_key", KEY, readKey],
    ["embedding_cloud_configs", JSON.stringify({ volcengine: { apiKey: KEY } }), readKey],
    [
      "infringement_cloud_config",
      JSON.stringify({ accessKeySecret: KEY }),
      () => settingsService.getAll().infringementCloudConfig.accessKeySecret,
    ],
    ["server_mode_token", KEY, () => settingsService.getSecret("server_mode_token")],
  ])("encrypts a plain %s as soon as it can and leaves no copy in the files", (key, value, read) => {
    // An older, longer value leaves copies on pages that no table owns any more.
    openWith({ [key]: KEY.repeat(2000) });
    // Moves the long value from the write-ahead log into the main file. The value stored next goes
    // to the log, which is why both files are expected to contain the key below.
    dbService.connection.pragma("wal_checkpoint");
    openWith({ [key]: value });

    // Encryption fails here and the failure is swallowed, so the read still gives the plain key
    // and leaves it in the files for a later try.
    testShell().secretsAvailable = false;
    expect(read()).toBe(KEY);
    expect(filesWithKey()).toEqual(["gravomi.db", "gravomi.db-wal"]);

    testShell().secretsAvailable = true;
    expect(read()).toBe(KEY);
    expect(filesWithKey()).toEqual([]);

    // Once encrypted, the value is no longer plain, so another read must leave the row exactly as
    // it is.
    const encrypted = storedRows();
    expect([read(), storedRows()]).toEqual([KEY, encrypted]);
  });

  it("leaves no copy of a plain key that the user removes before it was encrypted", () => {
    openWith({ embedding_cloud_configs: JSON.stringify(configs) });
    testShell().secretsAvailable = false;

    // Nothing needs encrypting, so this works without the secret store. The service checks for
    // plain text before it overwrites the row; afterwards nothing would tell it that the file
    // needs erasing.
    settingsService.update({ embeddingCloudConfigs: {} });

    expect(filesWithKey()).toEqual([]);
  });
});
