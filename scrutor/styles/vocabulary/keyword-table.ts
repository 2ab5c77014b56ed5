/** Properties, and the keywords that each of them takes besides colours and those that all properties take. */
export const keywordTable: readonly (readonly [properties: string, keywords?: string])[] = [
  ['align-content', 'flex-start flex-end center space-between space-around stretch'],
  ['align-items', 'flex-start flex-end center baseline stretch'],
  ['align-self', 'auto flex-start flex-end center baseline stretch'],
  [
    'alignment-baseline',
    `baseline middle auto before-edge after-edge central text-before-edge text-after-edge ideographic
     alphabetic hanging mathematical`,
  ],
  ['background-origin background-clip', 'border-box content-box padding-box'],
  ['background-repeat', 'repeat repeat-x repeat-y no-repeat space round'],
  ['background-size', 'contain cover'],
  ['baseline-shift', 'baseline sub super'],
  [
    `border-bottom-width border-left-width border-top-width border-width outline-width border-right-width`,
    'medium thick thin',
  ],
  ['border-collapse', 'collapse separate'],
  ['border-image', 'repeat stretch'],
  ['box-align', 'baseline center stretch start end'],
  ['box-direction', 'normal reverse'],
  ['box-lines', 'single multiple'],
  ['box-orient', 'horizontal vertical inline-axis block-axis'],
  ['box-reflect', 'left right above below'],
  ['box-sizing', 'content-box padding-box border-box'],
  ['caption-side', 'top bottom'],
  ['clear', 'none left right both'],
  ['clip-rule', 'nonzero evenodd'],
  ['color-interpolation', 'linearrgb'],
  ['color-rendering image-rendering', 'auto optimizeSpeed optimizeQuality'],
  ['content', 'list-item close-quote no-close-quote no-open-quote open-quote'],
  [
    'cursor',
    `none copy auto crosshair default pointer move vertical-text cell context-menu alias progress no-drop
     not-allowed -gravik-zoom-in -gravik-zoom-out e-resize ne-resize nw-resize n-resize se-resize sw-resize
     s-resize w-resize ew-resize ns-resize nesw-resize nwse-resize col-resize row-resize text wait help
     all-scroll -gravik-grab -gravik-grabbing`,
  ],
  ['direction', 'ltr rtl'],
  [
    'display',
    `none inline block list-item run-in compact inline-block table inline-table table-row-group
     table-header-group table-footer-group table-row table-column-group table-column table-cell
     table-caption -gravik-box -gravik-inline-box flex inline-flex grid inline-grid`,
  ],
  [
    'dominant-baseline',
    `middle auto central text-before-edge text-after-edge ideographic alphabetic hanging mathematical
     use-script no-change reset-size`,
  ],
  ['empty-cells', 'hide show'],
  ['enable-background', 'accumulate new'],
  ['flex-direction', 'row row-reverse column column-reverse'],
  ['flex-wrap', 'nowrap wrap wrap-reverse'],
  ['float', 'none left right'],
  [
    'font',
    `caption icon menu message-box small-caption -gravik-mini-control -gravik-small-control -gravik-control
     status-bar italic oblique small-caps normal bold bolder lighter 100 200 300 400 500 600 700 800 900
     xx-small x-small small medium large x-large xx-large -gravik-xxx-large smaller larger serif sans-serif
     cursive fantasy monospace -gravik-body -gravik-pictograph`,
  ],
  ['font-family', 'serif sans-serif cursive fantasy monospace -gravik-body -gravik-pictograph'],
  ['font-size', 'xx-small x-small small medium large x-large xx-large -gravik-xxx-large smaller larger'],
  [
    'font-stretch',
    `normal wider narrower ultra-condensed extra-condensed condensed semi-condensed semi-expanded expanded
     extra-expanded ultra-expanded`,
  ],
  ['font-style', 'italic oblique normal'],
  ['font-variant', 'small-caps normal'],
  ['font-weight', 'normal bold bolder lighter 100 200 300 400 500 600 700 800 900'],
  ['image-resolution', 'from-image snap'],
  ['justify-content', 'flex-start flex-end center space-between space-around'],
  ['line-height letter-spacing word-spacing -gravik-column-gap', 'normal'],
  ['list-style-image max-height max-width clip-path -gravik-perspective', 'none'],
  ['list-style-position', 'outside inside hanging'],
  [
    'list-style-type',
    `none inline disc circle square decimal decimal-leading-zero arabic-indic binary bengali cambodian
     khmer devanagari gujarati gurmukhi kannada lower-hexadecimal lao malayalam mongolian myanmar octal
     oriya persian urdu telugu tibetan thai upper-hexadecimal lower-roman upper-roman lower-greek
     lower-alpha lower-latin upper-alpha upper-latin afar ethiopic-halehame-aa-et ethiopic-halehame-aa-er
     amharic ethiopic-halehame-am-et amharic-abegede ethiopic-abegede-am-et cjk-earthly-branch
     cjk-heavenly-stem ethiopic ethiopic-halehame-gez ethiopic-abegede ethiopic-abegede-gez
     hangul-consonant hangul lower-norwegian oromo ethiopic-halehame-om-et sidama ethiopic-halehame-sid-et
     somali ethiopic-halehame-so-et tigre ethiopic-halehame-tig tigrinya-er ethiopic-halehame-ti-er
     tigrinya-er-abegede ethiopic-abegede-ti-er tigrinya-et ethiopic-halehame-ti-et tigrinya-et-abegede
     ethiopic-abegede-ti-et upper-greek upper-norwegian asterisks footnotes hebrew armenian lower-armenian
     upper-armenian georgian cjk-ideographic hiragana katakana hiragana-iroha katakana-iroha`,
  ],
  ['margin-bottom margin-left margin-top margin margin-right clip -gravik-column-count', 'auto'],
  [
    'margin-top-collapse margin-bottom-collapse margin-before-collapse margin-after-collapse',
    'collapse separate discard',
  ],
  ['marquee-direction', 'left right auto reverse forwards backwards ahead up down'],
  ['marquee-repetition', 'infinite'],
  ['marquee-speed', 'normal slow fast'],
  ['marquee-style', 'none scroll slide alternate'],
  ['outline-color', 'invert'],
  [
    `outline-style border-right-style border-left-style outline border-top-style border-bottom-style border`,
    'none hidden inset groove ridge outset dotted dashed solid double',
  ],
  ['overflow-x overflow-y overflow', 'hidden auto visible overlay scroll'],
  ['page-break-before page-break-after', 'left right auto always avoid'],
  ['page-break-inside', 'auto avoid'],
  [
    'pointer-events',
    'none all auto visible visiblepainted visiblefill visiblestroke painted fill stroke bounding-box',
  ],
  ['position', 'absolute fixed relative static'],
  ['resize', 'none both horizontal vertical'],
  ['size', 'a3 a4 a5 b4 b5 landscape ledger legal letter portrait'],
  ['speak', 'none normal spell-out digits literal-punctuation no-punctuation'],
  ['stroke-linejoin', 'round miter bevel'],
  ['table-layout', 'auto fixed'],
  [
    'text-align',
    '-gravik-auto start end left right center justify -gravik-left -gravik-right -gravik-center',
  ],
  ['text-align-last', 'auto start end left right center justify'],
  ['text-decoration', 'blink line-through overline underline'],
  ['text-overflow text-overflow-mode', 'clip ellipsis'],
  ['text-overline-width text-line-through-width text-underline-width', 'normal medium auto thick thin'],
  ['text-rendering', 'auto optimizeSpeed optimizeLegibility geometricPrecision'],
  ['text-transform', 'none capitalize uppercase lowercase'],
  ['text-underline-mode text-overline-mode text-line-through-mode', 'continuous skip-white-space'],
  [
    'text-underline-style text-line-through-style text-overline-style',
    'none dotted dashed solid double dot-dash dot-dot-dash wave',
  ],
  ['unicode-bidi', 'normal bidi-override embed'],
  ['vertical-align', 'baseline middle sub super text-top text-bottom top bottom -gravik-baseline-middle'],
  ['visibility', 'hidden visible collapse'],
  ['white-space', 'normal nowrap pre pre-line pre-wrap'],
  ['word-break', 'normal break-all break-word'],
  ['word-wrap overflow-wrap', 'normal break-word'],
  ['zoom', 'normal document reset'],
  ['-gravik-animation-direction', 'normal reverse alternate alternate-reverse'],
  ['-gravik-animation-fill-mode', 'none forwards backwards both'],
  ['-gravik-animation-play-state', 'running paused'],
  [
    '-gravik-animation-timing-function -gravik-transition-timing-function',
    'ease linear ease-in ease-out ease-in-out step-start step-end steps cubic-bezier',
  ],
  ['-gravik-backface-visibility', 'visible hidden'],
  [
    '-gravik-background-composite',
    `highlight clear copy source-over source-in source-out source-atop destination-over destination-in
     destination-out destination-atop xor plus-darker plus-lighter`,
  ],
  ['-gravik-box-decoration-break', 'slice clone'],
  [
    '-gravik-column-break-after -gravik-column-break-before',
    'auto always avoid left right page column avoid-page avoid-column',
  ],
  ['-gravik-column-break-inside', 'auto avoid avoid-page avoid-column'],
  ['-gravik-column-span', 'none all'],
  ['-gravik-font-smoothing', 'none auto antialiased subpixel-antialiased'],
  ['-gravik-line-break', 'auto loose normal strict'],
  ['-gravik-perspective-origin -gravik-transform-origin', 'left center right top bottom'],
  ['-gravik-text-combine', 'none horizontal'],
  ['-gravik-text-decoration-line', 'none underline overline line-through blink'],
  ['-gravik-text-decoration-skip', 'none objects spaces ink edges box-decoration'],
  ['-gravik-text-decoration-style', 'solid double dotted dashed wavy'],
  [
    '-gravik-text-emphasis -gravik-text-emphasis-style',
    'circle filled open dot double-circle triangle sesame',
  ],
  ['-gravik-text-emphasis-position', 'over under'],
  [
    '-gravik-transform',
    `scale scaleX scaleY scale3d rotate rotateX rotateY rotateZ rotate3d skew skewX skewY translate
     translateX translateY translateZ translate3d matrix matrix3d perspective`,
  ],
  ['-gravik-transform-style', 'flat preserve-3d'],
  ['-gravik-writing-mode', 'lr rl tb lr-tb rl-tb tb-rl horizontal-tb vertical-rl vertical-lr horizontal-bt'],
  [
    `-gravik-flex -gravik-flex-basis -gravik-flex-flow -gravik-flex-grow -gravik-flex-shrink
     -gravik-animation -gravik-animation-delay -gravik-animation-duration -gravik-animation-iteration-count
     -gravik-animation-name -gravik-column-rule -gravik-column-rule-color -gravik-column-rule-style
     -gravik-column-rule-width -gravik-column-width -gravik-columns -gravik-order
     -gravik-text-decoration-color -gravik-text-emphasis-color -gravik-transition -gravik-transition-delay
     -gravik-transition-duration -gravik-transition-property background background-attachment
     background-color background-image background-position background-position-x background-position-y
     background-repeat-x background-repeat-y border-top border-right border-bottom border-left
     border-radius bottom box-shadow color counter-increment counter-reset grid-definition-columns
     grid-definition-rows height image-orientation left list-style min-height min-width opacity orphans
     outline-offset padding padding-bottom padding-left padding-right padding-top page quotes right
     tab-size text-indent text-shadow top unicode-range widows width z-index`,
  ],
];
