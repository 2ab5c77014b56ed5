/*
 * Hands Piece one function for each settings tab; the dynamic import starts when that function is
 * called.
 */
import { Piece } from '../../foundation/piece.ts';

export const generalTab = new Piece(() => import('./generic-settings-tab.ts'));
export const workspaceTab = new Piece(() => import('./workspace/workspace-settings-tab.ts'));
export const experimentsTab = new Piece(() => import('./experiments-settings-tab.ts'));
