export const mainStyles = `@charset "utf-8";
:root { --olive: #6b7a3f; --paper: #f4f5ec }
@font-face { font-family: "Shop Dots"; src: url(../fonts/dots.ttf) }
body { margin: 0; background: var(--paper); font: 16px/1.5 system-ui }
h1 { font-family: "Shop Dots"; color: var(--olive) }
${Array.from({ length: 120 }, (_, index) => `.space-${index} { margin-top: ${index * 4}px }`).join('\n')}
`;

export const printStyles = '@page { margin: 2cm }\n';

export const reviewsStyles = '.stars { margin: 0; color: goldenrod }\n';
