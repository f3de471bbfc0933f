/*
 * Checks the order and the ownership of addresses against an invented list of adapters.
 */
import os from "node:os";
import { expect, it, vi } from "vitest";
import { isOwnAddress, lanAddresses } from "./addresses";

vi.mock("node:os", { spy: true });

it("offers the address first that partners are likely to reach", () => {
  const at = (address: string, internal = false) => [{ address, family: "IPv4", internal }];
  vi.mocked(os.networkInterfaces).mockReturnValue({
    "vEthernet (WSL)": at("172.28.16.1"),
    "以太网 3": at("169.254.7.7"),
    "Loopback Pseudo-Interface 1": at("127.0.0.1", true),
    WLAN: at("192.168.1.5"),
  } as never);

  expect(lanAddresses()).toEqual(["192.168.1.5", "172.28.16.1", "169.254.7.7"]);
  expect(["127.0.0.1", "172.28.16.1", "192.168.1.6"].map(isOwnAddress)).toEqual([true, true, false]);
});
