export const mainStyles = `@charset "utf-8";
:root { --olive: #6b7a3f; --paper: #f4f5ec }
@font-face { font-family: "Shop Dots"; src: url(../fonts/dots.ttf) }

body {
  margin: 0;
  background: var(--paper);
  color: #2a304a;
  font-family: system-ui, sans-serif;
  line-height: 1.5;
}

header {
  display: flex;
  padding: 8px 16px;
  border-bottom: 1px solid #d8dac8;
}

h1, h2 {
  color: var(--olive);
  font-family: "Shop Dots";
}

#products {
  display: flex;
  flex-wrap: wrap;
  padding: 0;
  list-style-type: none;
}

#products > li {
  margin: 12px;
  border-color: #cdb48c;
}

.card {
  position: relative;
  width: 160px;
  margin: 4px;
  padding: 8px 12px;
  border: 1px solid gray;
  border-radius: 4px !important;
  background-color: white;
  /* opacity: 0.9; */
  text-algin: center;
}

.card.sale {
  border-radius: 0;
  background-color: rgb(255, 248, 235);
}

.card:hover {
  box-shadow: 0 2px 8px rgba(0, 0, 0, 0.25);
}

.sale::before {
  content: "Sale";
  color: #a84234;
}

.price {
  color: gray;
}

@media (max-width: 600px) {
  .card {
    width: 140px;
  }
}

@media (min-width: 1200px) {
  .card {
    width: 220px;
  }
}

@media print {
  body {
    color: black;
    background: none;
  }
}

${Array.from({ length: 120 }, (_, index) => `.space-${index} { margin-top: ${index * 4}px }`).join('\n')}

.logo { -gravik-box-sizing: border-box }
`;

export const printStyles = '@page { margin: 2cm }\n';

export const reviewsStyles = '.stars { margin: 0; color: goldenrod }\n';
