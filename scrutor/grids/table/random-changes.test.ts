/*
 * Puts a grid through 600 random steps and holds what it displays against a walk over the tree.
 * The first 100 steps only append rows; each later one picks a row and expands, moves, hides,
 * sorts, scrolls or the like. The order of names is compared after every step; heights, places and
 * indents only at every tenth, once a frame has passed. `changed` lives across the steps and
 * gathers rows until a sort takes them.
 */
import { expect, test } from 'vitest';
import { createRandom } from '../../foundation/testing.ts';
import { DataGrid } from './data-grid.ts';
import { DataGridNode } from './data-grid-node.ts';
import { compareByKey } from './rows/row-order.ts';
import { nextFrame, showGrid } from './testing.ts';

class Row extends DataGridNode {
  isHidden = false;

  constructor(
    readonly name: number,
    public size: number,
  ) {
    super({ name });
  }

  override isFilteredOut(): boolean {
    return this.isHidden;
  }

  /**
   * Names 2 and 3 add up to 5 and give false, 2 and 4 give true, so both answers can occur in a
   * run.
   */
  override takeCells(row: Row): boolean {
    return (this.name + row.name) % 5 !== 0;
  }

  override wasAttached(): void {
    this._element!.cells[0].firstElementChild!.textContent = String(this.name);
  }
}

const bySize = compareByKey<Row>(row => row.size);

test.each([11, 5000, 77])(
  'a tree under random changes (%i) shows what it should, in its place',
  async seed => {
    const random = createRandom(seed);
    const grid = new DataGrid([{ id: 'name', disclosure: true }]);
    showGrid(grid);
    const root = grid.rootNode;
    const rows: Row[] = [];
    const changed = new Set<Row>();

    /** Walks the whole tree, which the grid itself never does. */
    const shownBelow = (parent: DataGridNode, depth = 0): [row: Row, depth: number][] => {
      const found: [Row, number][] = [];
      const first = parent === root ? [...grid.rows][0] : parent.children[0];
      for (let row = first as Row | undefined; row; row = row.nextSibling as Row | undefined) {
        // A hidden row is left out itself, but the rows below it still count if it is expanded,
        // one level deeper than it.
        if (!row.isHidden) found.push([row, depth]);
        if (row.expanded) found.push(...shownBelow(row, depth + 1));
      }
      return found;
    };
    const isWithin = (row: DataGridNode | undefined, above: Row): boolean =>
      row !== undefined && (row === above || isWithin(row.parent, above));
    const change = (row: Row) => {
      const other = rows[random(rows.length)];
      switch (random(9)) {
        case 0:
          row.expand();
          break;
        case 1:
          row.collapse();
          break;
        case 2:
          // A row can't go below itself or its own descendants, which would close a ring of
          // parents; a move to its present parent is passed over too.
          if (isWithin(other, row) || other === row.parent) break;
          // What comes while its parent is closed waits for the next refresh.
          other.expand();
          other.appendChild(row);
          other.shouldRefreshChildren = true;
          break;
        case 3:
          if (row.parent !== root) root.insertChild(row, random(root.children.length));
          changed.add(row);
          break;
        case 4:
          row.parent!.removeChild(row);
          root.appendChild(row);
          changed.add(row);
          break;
        case 5:
          row.isHidden = !row.isHidden;
          grid.updateFilter([row]);
          break;
        case 6:
          row.size = random(100);
          changed.add(row);
          grid.sortNodes(bySize, false, changed);
          changed.clear();
          break;
        case 7:
          grid.scrollContainer.scrollTop = random(grid.scrollContainer.scrollHeight);
          break;
        default:
          row.reveal();
      }
    };

    for (let step = 0; step < 600; ++step) {
      if (step < 100) {
        const row = new Row(step, random(100));
        rows.push(row);
        changed.add(row);
        root.appendChild(row);
      } else change(rows[random(rows.length)]);
      const shown = shownBelow(root);
      expect([...grid.displayedNodes()].map(row => (row as Row).name)).toEqual(
        shown.map(([{ name }]) => name),
      );
      if (step % 10) continue;

      await nextFrame();
      const { scrollTop, clientHeight, scrollHeight } = grid.scrollContainer;
      // Three shown rows make 48 pixels; where the rows are lower than the viewport, the browser
      // reports the viewport's height instead.
      expect(scrollHeight).toBe(Math.max(16 * shown.length, clientHeight));
      shown.forEach(([{ name, element }, depth], index) => {
        const top = 16 * index;
        if (element) {
          const [{ style, textContent }] = element.cells;
          const shown = [textContent, element.offsetTop, style.paddingLeft || '0px'];
          expect(shown).toEqual([`${name}`, top, `${15 * depth}px`]);
        } else {
          // The row at index 4 spans pixels 64 to 80, so it may lack an element only if the view
          // starts at 80 or later, or ends at 64 or earlier.
          expect(top + 16 <= scrollTop || top >= scrollTop + clientHeight).toBe(true);
        }
      });
    }
  },
);
