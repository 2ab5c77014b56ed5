import { readFileSync } from 'node:fs';
import { defineConfig, type Plugin } from 'vite';

/** The phone writes two addresses into the start page's text, so the page reaches `dist/` byte for byte. */
const startPage: Plugin = {
  name: 'start-page',
  generateBundle() {
    const source = readFileSync(new URL('scrutor/index.html', import.meta.url), 'utf8');
    this.emitFile({ type: 'asset', fileName: 'index.html', source });
  },
};

export default defineConfig({
  root: 'scrutor',
  // The phone may serve the pages below any path.
  base: './',
  publicDir: false,
  plugins: [startPage],
  worker: { format: 'es' },
  build: {
    outDir: '../dist',
    emptyOutDir: true,
    target: 'es2023',
    // Icons stay inside the style sheets: the phone serves .html, .js and .css files only.
    assetsInlineLimit: Number.MAX_SAFE_INTEGER,
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 4000,
    rolldownOptions: { input: 'scrutor/scrutor.html' },
  },
});
