export { EMPTY_CONFIG } from "./credentials";
export { DEFAULT_SETTINGS } from "./fields";
export { SettingsService, settingsService } from "./settings-service";
