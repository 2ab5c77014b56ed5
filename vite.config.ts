import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { defineConfig, type Plugin } from 'vite';
import { bundledText } from './scripts/bundled-text.mjs';

/** Pages that load nothing reach `dist/` byte for byte: the phone writes two addresses into the start page's text. */
const plainPages: Plugin = {
  name: 'plain-pages',
  generateBundle() {
    for (const fileName of ['index.html', 'shortcuts.html']) {
      const source = readFileSync(new URL(`scrutor/${fileName}`, import.meta.url), 'utf8');
      this.emitFile({ type: 'asset', fileName, source });
    }
  },
};

export default defineConfig({
  root: 'scrutor',
  // The phone may serve the pages below any path.
  base: './',
  publicDir: false,
  plugins: [plainPages, bundledText],
  worker: { format: 'es' },
  build: {
    outDir: '../dist',
    emptyOutDir: true,
    target: 'es2023',
    // Icons stay inside the style sheets: the phone serves .html, .js and .css files only.
    assetsInlineLimit: Number.MAX_SAFE_INTEGER,
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 4000,
    rolldownOptions: { input: fileURLToPath(new URL('scrutor/scrutor.html', import.meta.url)) },
  },
});
