import type { Commands, Domain } from './domain.ts';
import { phoneScreen } from './styles/media.ts';
import type { StylesDomain } from './styles/styles-domain.ts';

/** The page accepts every override. Since nothing is laid out, only the media type shows: in the rules that match. */
export class OverridesDomain implements Domain {
  readonly commands: Commands = {
    'Page.setDeviceMetricsOverride': () => {},
    'Page.setEmulatedMedia': ({ media }) => {
      this.styles.device = { ...phoneScreen, type: media || phoneScreen.type };
    },
  };

  constructor(private readonly styles: StylesDomain) {}
}
