import { build } from 'vite';

const suffix = '?bundled';

/**
 * `import text from './module.ts?bundled'` gives the module with all that it imports as the text of a script for
 * another page. The script declares one variable, `bundle`, which holds the module's exports.
 *
 * @type {import('vite').Plugin}
 */
export const bundledText = {
  name: 'bundled-text',
  enforce: 'pre',
  async load(id) {
    if (!id.endsWith(suffix)) return undefined;
    const [{ output }] = await build({
      configFile: false,
      logLevel: 'warn',
      publicDir: false,
      build: {
        write: false,
        target: 'es2023',
        lib: { entry: id.slice(0, -suffix.length), name: 'bundle', formats: ['iife'] },
      },
    });
    // Else the development server minds the module only, not what it imports.
    for (const file of output[0].moduleIds) this.addWatchFile(file);
    return `export default ${JSON.stringify(output[0].code)};`;
  },
};
