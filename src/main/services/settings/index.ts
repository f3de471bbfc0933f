export { DEFAULT_SETTINGS } from "./fields";
export { SettingsService, settingsService } from "./settings-service";
