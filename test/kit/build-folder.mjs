import { makeBuildDir } from "../../scripts/lib/build.mjs";

/** Gives each test run a build folder of its own, which `built` fills as the tests need it. */
export default async function setup() {
  if (process.env.GRAVOMI_TEST_BUILD) return;
  const { buildDir, remove } = await makeBuildDir();
  process.env.GRAVOMI_TEST_BUILD = buildDir;
  return remove;
}
