// Puts the landing page's typefaces among the public files. Their licence asks to be shipped with them.

import { cpSync } from "node:fs";

const SOURCES = {
  "Outfit-Regular.ttf": "outfit/400Regular/Outfit_400Regular.ttf",
  "Outfit-Bold.ttf": "outfit/700Bold/Outfit_700Bold.ttf",
  "Outfit-LICENSE.txt": "outfit/LICENSE_FONT",
  "JetBrainsMono-Regular.ttf": "jetbrains-mono/400Regular/JetBrainsMono_400Regular.ttf",
  "JetBrainsMono-LICENSE.txt": "jetbrains-mono/LICENSE_FONT",
};

for (const [name, source] of Object.entries(SOURCES)) {
  cpSync(
    new URL(`../node_modules/@expo-google-fonts/${source}`, import.meta.url),
    new URL(`../public/fonts/${name}`, import.meta.url),
  );
}
