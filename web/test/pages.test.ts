/*
 * Tests the built HTML rather than its sources. The page list is read from DIST once, as the
 * module loads, and both tests share it. Links are resolved against a made-up origin, which tells
 * the site's own links from outside ones; those are not followed.
 */
import { readdirSync, readFileSync } from "node:fs";
import { expect, it } from "vitest";
import { DIST, fileFor } from "./built-site";

const ORIGIN = "https://site.test";
const pages = readdirSync(DIST, { recursive: true, encoding: "utf8" })
  .filter((file) => file.endsWith(".html"))
  .map((file) => `/${file.replaceAll("\\", "/")}`);

/**
 * With no file for the path, the read throws and names the path.
 */
const htmlOf = (pathname: string) => readFileSync(fileFor(pathname) ?? pathname, "utf8");

function leadsSomewhere({ pathname, hash }: URL): boolean {
  if (!fileFor(pathname)) return false;
  // URL percent-encodes non-ASCII hashes, while ids stand in the HTML as plain text, hence the
  // decoding.
  return !hash || htmlOf(pathname).includes(` id="${decodeURIComponent(hash.slice(1))}"`);
}

// VitePress checks only the links in Markdown, and no anchors.
it("has no dead link, anchor or picture", () => {
  const links = pages.flatMap((page) =>
    [...htmlOf(page).matchAll(/ (?:href|src)="([^"]+)"/g)].map(([, link]) => ({
      page,
      url: new URL(link!, ORIGIN + page),
    })),
  );
  const dead = links.filter(({ url }) => url.origin === ORIGIN && !leadsSomewhere(url));

  // Without a link known to exist, a pattern that matched nothing would pass.
  expect(links.map(({ url }) => url.href)).toContain(`${ORIGIN}/manual/start#first-run`);
  expect(dead.map(({ page, url }) => `${page} → ${decodeURI(url.pathname + url.hash)}`)).toEqual([]);
});

it("publishes the manual's pages in one form, and not the editors' notes", () => {
  const manual = pages.filter((page) => page.startsWith("/manual/"));
  // The s flag lets .* cross line breaks, so only the headings' order counts.
  const form = /<h1[^>]*>.*<h2 id="什么时候用".*<h2 id="怎么用".*<h2 id="常见问题/s;

  expect(manual.filter((page) => !form.test(htmlOf(page)))).toEqual([]);
  expect(pages.filter((page) => /glossary|README/.test(page))).toEqual([]);
});
