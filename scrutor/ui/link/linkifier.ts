import type { CSSLocation } from '../../css/records/css-location.ts';
import type { DebuggerLocation } from '../../debugger/debugger-location.ts';
import { trimMiddle } from '../../foundation/text/text.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { sanitizeHref } from '../../host/links.ts';
import { formatLinkText } from '../../network/page/url-display.ts';
import type { LiveLocation, LiveLocationDelegate, UILocation } from '../../workspace/locations.ts';
import { setWholeText } from '../text/whole-text.ts';
import {
  linkifyResourceAsNode,
  linkifyURLAsNode,
  maxLengthForDisplayedURLs,
  type ResourceLink,
} from './links.ts';

/** A `UILocation`, or the place of something that no file shows. */
interface LinkTarget extends Pick<UILocation, 'linkText' | 'lineNumber'> {
  uiSourceCode: Pick<UILocation['uiSourceCode'], 'originURL'>;
}

export interface LinkifierFormatter {
  /** Writes the link's text and tooltip. */
  formatLiveAnchor(anchor: ResourceLink, target: LinkTarget): void;
}

/** The file's name and the line; the tooltip has the whole address. */
export class DefaultLinkFormatter implements LinkifierFormatter {
  constructor(private readonly _maxLength?: number) {}

  formatLiveAnchor(anchor: ResourceLink, target: LinkTarget): void {
    const text = target.linkText();
    anchor.textContent = this._maxLength ? trimMiddle(text, this._maxLength) : text;
    setWholeText(anchor, text);
    anchor.title = `${target.uiSourceCode.originURL()}:${target.lineNumber + 1}`;
  }
}

/** For the links beside rules: short, and shown by a style sheet from an attribute, so that no copy takes them along. */
export class DefaultCSSFormatter extends DefaultLinkFormatter {
  static readonly MaxLengthForDisplayedURLs = 30;

  constructor() {
    super(DefaultCSSFormatter.MaxLengthForDisplayedURLs);
  }

  override formatLiveAnchor(anchor: ResourceLink, target: LinkTarget): void {
    super.formatLiveAnchor(anchor, target);
    anchor.dataset.uncopyable = anchor.textContent;
    anchor.textContent = '';
  }
}

const defaultFormatter = new DefaultLinkFormatter(maxLengthForDisplayedURLs);

/**
 * Makes links that follow their place when a source map comes, or the file is pretty-printed or edited. Each
 * costs until `reset`, which the view calls when it throws its links away. Lines and columns count from 0.
 */
export class Linkifier {
  static readonly DefaultFormatter = DefaultLinkFormatter;
  static readonly DefaultCSSFormatter = DefaultCSSFormatter;
  static readonly MaxLengthForDisplayedURLs = maxLengthForDisplayedURLs;

  private _liveLocations: LiveLocation[] = [];

  constructor(private readonly _formatter: LinkifierFormatter = defaultFormatter) {}

  /** Where no script has the address, a plain link that never changes. */
  linkifyLocation(sourceURL: string, lineNumber: number, columnNumber = 0, classes?: string): ResourceLink {
    const rawLocation = Velsor.debuggerModel.createRawLocationByURL(sourceURL, lineNumber, columnNumber);
    if (rawLocation) return this.linkifyRawLocation(rawLocation, classes)!;
    const link = linkifyResourceAsNode(sourceURL, lineNumber, classes);
    link.columnNumber = columnNumber;
    return link;
  }

  /** Null when the script has gone. */
  linkifyRawLocation(rawLocation: DebuggerLocation, classes?: string): ResourceLink | null {
    return this._linkify(classes, update => Velsor.debuggerModel.createLiveLocation(rawLocation, update));
  }

  /** Null without a location. Where the sheet is not known, the link is empty until one of that address comes. */
  linkifyCSSLocation(
    styleSheetId: string | null | undefined,
    rawLocation: CSSLocation | null | undefined,
    classes?: string,
  ): ResourceLink | null {
    const { cssModel } = Velsor;
    const link = this._linkify(classes, update =>
      cssModel.createLiveLocation(styleSheetId, rawLocation, update),
    );
    // A sheet may have no file: its address is mapped to a folder that lacks it.
    const hasNoFile = !link?.uiSourceCode && cssModel.styleSheetHeaderForId(styleSheetId);
    if (link && rawLocation && hasNoFile) this._linkToResource(link, rawLocation);
    return link;
  }

  /** The links made so far stay as they are. */
  reset(): void {
    for (const liveLocation of this._liveLocations) liveLocation.dispose();
    this._liveLocations = [];
  }

  private _linkify(
    classes: string | undefined,
    createLiveLocation: (update: LiveLocationDelegate) => LiveLocation | null,
  ): ResourceLink | null {
    const anchor = linkifyURLAsNode('', '', classes, false);
    const liveLocation = createLiveLocation(uiLocation => this._updateAnchor(anchor, uiLocation));
    if (!liveLocation) return null;
    this._liveLocations.push(liveLocation);
    return anchor;
  }

  private _linkToResource(anchor: ResourceLink, { url, lineNumber }: CSSLocation): void {
    setAddress(anchor, url);
    anchor.lineNumber = lineNumber;
    const linkText = () => formatLinkText(url, lineNumber);
    this._formatter.formatLiveAnchor(anchor, {
      linkText,
      lineNumber,
      uiSourceCode: { originURL: () => url },
    });
  }

  private _updateAnchor(anchor: ResourceLink, uiLocation: UILocation): void {
    const { uiSourceCode, lineNumber, columnNumber } = uiLocation;
    setAddress(anchor, uiSourceCode.originURL());
    Object.assign(anchor, { preferredPanel: 'sources', uiSourceCode, lineNumber, columnNumber });
    this._formatter.formatLiveAnchor(anchor, uiLocation);
  }
}

function setAddress(anchor: ResourceLink, url: string): void {
  const href = sanitizeHref(url);
  if (href) anchor.setAttribute('href', href);
  else anchor.removeAttribute('href');
}
