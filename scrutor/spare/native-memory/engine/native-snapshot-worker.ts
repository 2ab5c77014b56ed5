// The entry of the worker in which one native graph is read, analysed and kept.
import { servePage } from '../../../heap/engine/serve-page.ts';
import { nativeWorkerClasses } from './native-worker-classes.ts';

servePage(nativeWorkerClasses);
