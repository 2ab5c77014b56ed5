import '../ui/theme.css';
import '../ui/base.css';
import '../ui/icons.css';
import { loaded } from './start-up.ts';

document.addEventListener('DOMContentLoaded', loaded, { once: true });
