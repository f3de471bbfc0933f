/*
 * Runs scanServers against a faked mDNS browser that announces two services, and checks that only
 * the one with an address besides this machine's own comes back.
 */
import type { Service } from "bonjour-service";
import { expect, it, vi } from "vitest";
import { scanServers } from "./discovery";

const PORT = 5987;
const VIRTUAL_ADDRESS = "192.168.56.1";

// The browse wait ends at once, so the fake find has to announce its services before it returns.
vi.mock("node:timers/promises", () => ({ setTimeout: async () => {} }));
vi.mock("@main/server-host", () => ({ servedPort: () => PORT }));
vi.mock("@server/index", () => ({ isOwnAddress: (address: string) => address === VIRTUAL_ADDRESS }));
vi.mock("@main/lib/mdns", () => ({
  MDNS_SERVICE_NAME: "",
  openMdns: async () => ({
    find(_wanted: unknown, onFound: (service: Partial<Service>) => void) {
      onFound({ name: "本机", port: PORT, addresses: [VIRTUAL_ADDRESS] });
      onFound({ name: "主机", port: PORT, addresses: [VIRTUAL_ADDRESS, "127.0.0.1"] });
    },
    destroy() {},
  }),
}));

it("leaves out this machine, and no other that has a virtual adapter of the same address", async () => {
  expect(await scanServers()).toEqual([{ name: "主机", port: PORT, baseUrl: `http://127.0.0.1:${PORT}` }]);
});
