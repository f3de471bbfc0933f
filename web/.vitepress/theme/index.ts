/*
 * Extends VitePress's default theme without its fonts, puts in the site's own layout, and
 * registers two components globally so that Markdown pages can use them.
 */
import type { Theme } from "vitepress";
import DefaultTheme from "vitepress/theme-without-fonts";
import DownloadSection from "./DownloadSection.vue";
import FeedbackForm from "./feedback/FeedbackForm.vue";
import Layout from "./Layout.vue";
import "./theme.css";

export default {
  extends: DefaultTheme,
  Layout,
  enhanceApp({ app }) {
    app.component("DownloadSection", DownloadSection).component("FeedbackForm", FeedbackForm);
  },
} satisfies Theme;
