export {
  displayNameForURL,
  forAllResources,
  formatLinkText,
  resourceForURL,
} from '../../ui/link/url-display.ts';
