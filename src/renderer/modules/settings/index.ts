export const loadSettingsPage = async () => (await import("./settings-page")).SettingsPage;
