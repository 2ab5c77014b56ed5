/**
 * What lives as long as the page: models, managers, the main window. Each owner declares its own member
 * beside its class, start-up fills it in, and no module reads it while it is being imported.
 *
 *     declare module './velsor.ts' {
 *       interface VelsorNamespace { networkLog: NetworkLog }
 *     }
 */
// biome-ignore lint/suspicious/noEmptyInterface: the owners fill it in by declaration merging
export interface VelsorNamespace {}

export const Velsor = {} as VelsorNamespace;
