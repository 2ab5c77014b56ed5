/*
 * Compares the built start page with its source, then checks that each button opens the right
 * address in a new window.
 */
import { readFile } from 'node:fs/promises';
import { describe, expect } from 'vitest';
import { test } from './browser.ts';

describe('start page', () => {
  test('holds each placeholder once, as it was written', async () => {
    const built = await readFile(new URL('../dist/index.html', import.meta.url), 'utf8');
    expect(built).toBe(await readFile(new URL('../scrutor/index.html', import.meta.url), 'utf8'));
    // Splitting at a text that occurs once gives two pieces; an absent one would give one piece, a
    // doubled one three.
    for (const placeholder of ['<!-- REALTIME URL -->', '<!-- STORED URL -->'])
      expect(built.split(placeholder)).toHaveLength(2);
  });

  test.for([
    ['Realtime data', 'scrutor.html?page=1'],
    ['Stored data', 'scrutor.html?page=2'],
  ])('%s opens a window of its own', async ([name, path], { open }) => {
    const page = await open('');
    expect(await page.title()).toBe('Corvane Web interface');
    // The wait starts before the click, so the popup cannot appear unnoticed.
    const [opened] = await Promise.all([
      page.waitForEvent('popup'),
      page.getByRole('button', { name }).click(),
    ]);
    await opened.waitForLoadState();
    expect(opened.url()).toBe(new URL(path, page.url()).href);
  });
});
