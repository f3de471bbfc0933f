/*
 * Configures the web site: its pages, its navigation and the Chinese wording of the theme. The
 * sidebar of the manual is derived from one table, so a page is listed by adding it there. The
 * icons under `/img/` are the files that test/screenshots/take.ts writes to the site's public
 * folder, so their names have to agree with that script.
 */
import { defineConfig } from "vitepress";
import { REPOSITORY_URL } from "../deployment.mjs";

/**
 * Groups, and in each the pages by file name with their titles, in the order in which the sidebar
 * shows them. `start` becomes the entry `介绍与安装` with the link `/manual/start`, so a key has to
 * match the name of its page.
 */
const MANUAL = {
  开始使用: {
    start: "介绍与安装",
    quickstart: "快速上手",
    smart: "智能能力与费用",
    "settings-update": "设置与自动更新",
  },
  素材清理: { dedupe: "图片去重", infringement: "侵权自检" },
  图片加工: { convert: "裁剪与尺寸", removebg: "一键抠图", superres: "高清放大", compress: "图片压缩" },
  我的图库: {
    import: "图片入库",
    gallery: "归档图库",
    "sync-reuse": "跨店复用与同步盘点",
    labels: "标签管理",
  },
  协作与支持: { collab: "局域网协作", faq: "常见问题" },
};

/**
 * `lastUpdated` takes each page's date from git, apart from the changelog, whose date
 * `transformPageData` replaces with the time of the build.
 */
export default defineConfig({
  lang: "zh-CN",
  title: "Gravomi",
  description: "印花图的本地素材工作台：去重、批量加工、自动归档编货号，全部在你自己的电脑上完成。",
  lastUpdated: true,
  cleanUrls: true,
  srcExclude: ["manual/_glossary.md", "README.md"],
  head: [
    ["link", { rel: "icon", type: "image/svg+xml", href: "/img/logo.svg" }],
    ["link", { rel: "icon", type: "image/png", sizes: "32x32", href: "/img/favicon-32.png" }],
    ["link", { rel: "apple-touch-icon", sizes: "180x180", href: "/img/apple-touch-icon.png" }],
  ],
  // Without a list of its own, Vite would look for the application's in the folders above.
  vite: { css: { postcss: { plugins: [] } } },
  // The changelog is written at each build, so git has no date for it.
  transformPageData: ({ filePath }) => (filePath === "changelog.md" ? { lastUpdated: Date.now() } : {}),
  themeConfig: {
    logo: "/img/logo.svg",
    nav: [
      { text: "首页", link: "/" },
      { text: "使用手册", link: "/manual/start", activeMatch: "^/manual/" },
      { text: "更新日志", link: "/changelog" },
      { text: "问题反馈", link: "/feedback" },
    ],
    sidebar: {
      "/manual/": Object.entries(MANUAL).map(([group, pages]) => ({
        text: group,
        items: Object.entries(pages).map(([page, text]) => ({ text, link: `/manual/${page}` })),
      })),
    },
    socialLinks: [{ icon: "github", link: REPOSITORY_URL }],
    outline: { label: "本页目录", level: [2, 3] },
    footer: { message: "Gravomi", copyright: "Temu 卖家的印花图本地管理工具" },

    // The theme's own words are English.
    lastUpdated: { text: "最后更新", formatOptions: { dateStyle: "long", forceLocale: true } },
    docFooter: { prev: "上一页", next: "下一页" },
    sidebarMenuLabel: "目录",
    returnToTopLabel: "回到顶部",
    skipToContentLabel: "跳到正文",
    darkModeSwitchLabel: "外观",
    lightModeSwitchTitle: "切换到浅色",
    darkModeSwitchTitle: "切换到深色",
    notFound: {
      title: "页面不存在",
      quote: "链接可能已经过期。",
      linkText: "回到首页",
      linkLabel: "回到首页",
    },
  },
});
