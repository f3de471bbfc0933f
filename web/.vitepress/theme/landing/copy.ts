// What the landing page says.

export interface Card {
  icon: string;
  title: string;
  text: string;
  /**
   * The remedy for the trouble in text. The cards of PROBLEMS have it; the other lists of cards
   * leave it out.
   */
  fix?: string;
}

/**
 * The first four targets are anchors and need an element with that id on the landing page; the
 * last is a path to a page of the manual.
 */
export const SECTION_LINKS = {
  核心功能: "#features",
  一条线: "#workflow",
  局域网协作: "#collab",
  安全隐私: "#privacy",
  使用手册: "/manual/start",
};

export const PROBLEMS: Card[] = [
  {
    icon: "🚫",
    title: "重复铺货被限流",
    text: "同一个图案换个名字、改个尺寸，又上了一遍。",
    fix: "上架前先去重，连图库一起比",
  },
  {
    icon: "🗂️",
    title: "图多了找不到",
    text: "几万张图散在各个文件夹，订单来了对不上货号。",
    fix: "入库即编号，按号按图都能找",
  },
  {
    icon: "✂️",
    title: "加工全靠手动",
    text: "裁剪、抠图、放大、压缩，一张一张做到半夜。",
    fix: "整个文件夹一次处理完",
  },
  {
    icon: "🔀",
    title: "跨店复用容易乱",
    text: "这张图哪家店用过，全凭记忆和表格。",
    fix: "一张图，每家店各记一个货号",
  },
];

export interface Feature {
  tag: string;
  title: string;
  /** The middle one is highlighted. */
  paragraph: [string, string, string];
  /**
   * Unlike the paragraph, which must have three parts, this list may have any length; the features
   * below have four points each.
   */
  points: string[];
  /**
   * Missing on the last feature, so whoever shows the list has to cope without one. The path
   * starts at the site's root.
   */
  picture?: { src: string; alt: string };
}

/**
 * The three parts of a paragraph read on without a gap. Punctuation that follows the highlighted
 * words therefore opens the third part, as in "，之后把图拖上画板", and stays out of the highlight.
 */
export const FEATURES: Feature[] = [
  {
    tag: "防限流",
    title: "上架之前，先把重复的挑出来",
    paragraph: [
      "新图之间互相比，也和已经归档的图比。",
      "改过名、缩放过、换过格式",
      "的同一个图案，都会摆到一组里请你过目。",
    ],
    points: [
      "完全相同、近似、画面相似，三层比对",
      "每组先推荐一张，留哪张由你决定",
      "键盘连续审核，点错了可以撤销",
      "保留的图复制出去，原文件夹不动",
    ],
    picture: { src: "/img/landing/feature-dedup.jpg", alt: "图片去重的审核界面" },
  },
  {
    tag: "归档编货号",
    title: "放进图库，货号就编好了",
    paragraph: [
      "图片按店铺、品类、分组存进普通文件夹，",
      "文件名就是货号",
      "。不开 Gravomi，也能在硬盘上直接找到。",
    ],
    points: [
      "序号只增不减，删掉的号不会再发",
      "按货号、标签、日期筛选",
      "用 CSV 批量补充图片信息",
      "删除和替换的旧图先进回收站",
    ],
    picture: { src: "/img/landing/feature-archive.jpg", alt: "归档图库与一张图的详情" },
  },
  {
    tag: "批量加工",
    title: "一批图，一次做成交付尺寸",
    paragraph: ["每个品类的尺寸和出血", "只需设置一次", "，之后把图拖上画板，微调位置，整批导出。"],
    points: [
      "矩形、圆形和自定义异形裁切",
      "一键抠图，边缘可以再调",
      "小图高清放大",
      "批量压缩，满足上传大小限制",
    ],
    picture: { src: "/img/landing/feature-process.jpg", alt: "把一批图案裁成圆形的画板" },
  },
  {
    tag: "跨店复用",
    title: "好卖的图，放心用到下一家店",
    paragraph: [
      "复用时",
      "不复制文件",
      "，只在另一家店多记一个货号。哪家店用过、用的什么号，点开图片就知道。",
    ],
    points: [
      "同一张图在每家店最多出现一次",
      "目标店已有几乎相同的图，直接拦下",
      "有点像的，先给你看再确认",
      "在详情里替换图片，各店同时生效",
    ],
  },
];

/**
 * One picture used in two stores: both codes share T and DOG, while the store's letter and the
 * running number differ, 000001 in one and 000237 in the other.
 */
export const PLACEMENTS = [
  { place: "店铺 A · T恤", itemCode: "A_T_DOG_000001" },
  { place: "店铺 B · T恤", itemCode: "B_T_DOG_000237" },
];

/**
 * The order is the order of work. Steps at which a person has to decide carry waitsForSeller; on
 * the others it is undefined, which reads as false.
 */
export const STEPS = [
  { title: "拖入源文件夹", text: "把新收的一批图拖进窗口" },
  { title: "去重", text: "逐组确认留哪张", waitsForSeller: true },
  { title: "侵权自检", text: "复核命中风险库的图", waitsForSeller: true },
  { title: "批量加工", text: "裁剪、抠图、放大、压缩" },
  { title: "入库归档", text: "选好分组，自动编号" },
];

export const CAPABILITIES: Card[] = [
  { icon: "🔍", title: "以图搜图", text: "只有一张截图，也能在图库里找到原图和货号。" },
  { icon: "🏷️", title: "AI 打标", text: "给几张示例或一句话描述，同类的图自动贴上标签。" },
  { icon: "🧩", title: "异形裁切模板", text: "把产品轮廓存成模板，下次直接套用。" },
  { icon: "🏠", title: "工作台", text: "工具按用途排好，一键回到上次在用的那个。" },
  { icon: "📋", title: "同步盘点", text: "硬盘上的文件被挪过、删过，盘点一次就能对上账。" },
  { icon: "🔔", title: "通知中心", text: "错过的完成和出错提示，随时回头查看。" },
  { icon: "⏳", title: "任务进度", text: "大批量任务在后台排队，看得到进度，也能取消。" },
  { icon: "🌗", title: "深浅色主题", text: "浅色、深色，或者跟随系统。" },
];

/**
 * Follows a connection through time: the backup before it, the limits during it, and the return of
 * the seller's own data after it.
 */
export const SAFEGUARDS: Card[] = [
  { icon: "💾", title: "进协作前先备份", text: "连接主机之前，先备份这台电脑自己的图库数据。" },
  { icon: "🔒", title: "读写范围收口", text: "凭令牌连接，只能访问主机的图库和传输用的临时目录。" },
  { icon: "↩️", title: "断开自动恢复", text: "断开连接，自己的图库数据就回来了。" },
];

/**
 * The third card limits the first: pictures stay on the disk unless the seller turns on a cloud
 * service with a key of their own.
 */
export const PRIVACY: Card[] = [
  { icon: "💻", title: "本地优先", text: "图片和记录都在你的硬盘上，不注册、不登录。" },
  { icon: "🔑", title: "密钥加密存放", text: "云服务密钥和协作令牌借助系统的密钥库加密保存。" },
  { icon: "☁️", title: "云能力可选", text: "只有你开启云服务并填入自己的密钥，图片才会发给那家服务商。" },
  { icon: "🛟", title: "出错不慌", text: "归档图片不会被直接覆盖；出了问题可以一键导出日志。" },
];

/**
 * The processors agree with the installers that listDownloads links: both Mac kinds for versions
 * after 0.5.0, and x64 alone for Windows. The last entry is about updates, not a system.
 */
export const PLATFORMS = [
  "🍎 macOS 14+（Apple Silicon / Intel）",
  "🪟 Windows 10+ · x64",
  "🇨🇳 国内更新源直连",
];
