import { defineConfig } from "vitest/config";

const define = { __BUILD_COMMIT__: '"test"', __BUILD_NUMBER__: '"0"' };

export default defineConfig({
  test: {
    projects: [
      {
        define,
        test: {
          name: "rules",
          environment: "node",
          include: ["src/**/*.test.ts", "relay/**/*.test.ts"],
          setupFiles: ["src/testing/setupRules.ts"],
        },
      },
      {
        define,
        test: {
          name: "screens",
          environment: "jsdom",
          include: ["src/**/*.test.tsx"],
          setupFiles: ["src/testing/setupScreens.ts"],
        },
      },
    ],
  },
});
