// The entry of the worker in which one snapshot is read, analysed and kept.
import { servePage } from './serve-page.ts';
import { workerClasses } from './worker-classes.ts';

servePage(workerClasses);
