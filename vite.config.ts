import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import { textsPlugin } from './scripts/textsPlugin.mjs';

/** Asks for the letters of the first frame together with its scripts, else it is laid out in the system's font first. */
const earlyFonts: Plugin = {
  name: 'quorvel-early-fonts',
  transformIndexHtml: (_, { bundle = {} }) =>
    Object.keys(bundle)
      // Latin letters and the ellipsis; Pretendard comes in 92 files.
      .filter((file) => /subset\.(91|86)-/.test(file))
      .map((file) => ({
        tag: 'link',
        injectTo: 'head',
        attrs: { rel: 'preload', as: 'font', type: 'font/woff2', crossorigin: true, href: `/${file}` },
      })),
};

export default defineConfig({
  root: 'renderer',
  base: '/',
  plugins: [react(), tailwindcss(), textsPlugin, earlyFonts],
  build: {
    outDir: '../dist',
    emptyOutDir: true,
    target: 'chrome120',
    // The code editor's worker for TypeScript has 7 MB.
    chunkSizeWarningLimit: 8000,
    rolldownOptions: {
      output: {
        // The browser prepares every function of the code editor beside the page, as its code arrives. One by one, at their
        // first call, they would hold up the first file that somebody opens.
        postBanner: ({ moduleIds }) =>
          moduleIds.some((id) => /[\\/]monaco-editor[\\/]/.test(id)) ? '//# allFunctionsCalledOnLoad' : '',
        codeSplitting: {
          // What every start needs, in files of like size: the browser loads and compiles them side by side.
          groups: [
            { name: 'react', test: /node_modules[\\/]react-dom/, tags: ['$initial'] },
            { name: 'packages', test: /node_modules/, tags: ['$initial'] },
            { name: 'application', tags: ['$initial'] },
          ],
        },
      },
    },
  },
});
