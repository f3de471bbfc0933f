// Makes the changelog page from the application's release notes.

import { readFileSync, writeFileSync } from "node:fs";

const FRONT_MATTER = `---
title: 更新日志
description: Gravomi版本升级说明与历史版本变更记录
---

`;

const notes = readFileSync(new URL("../../RELEASE_NOTES.md", import.meta.url), "utf8");
writeFileSync(new URL("../changelog.md", import.meta.url), FRONT_MATTER + notes);
console.log("changelog.md generated from RELEASE_NOTES.md");
