/*
 * Checks the style sheet formatter through `format`, without a worker and with an indent of two
 * blanks, so that the expected texts show each line break and level.
 */
import { expect, test } from 'vitest';
import { format } from './format.ts';

const formatted = (content: string) => format({ mimeType: 'text/css', content, indentString: '  ' }).content;

test('a style sheet on one line gets one declaration a line', () => {
  expect(
    formatted(
      '@charset "a";@import url(b);/*c*/a:hover,b>c{color:red;/*d*/margin:0  auto}@media (width>1px){d{e:f;}}',
    ),
  ).toBe(`@charset "a";
@import url(b);
/*c*/
a:hover,b>c {
  color: red;
  /*d*/
  margin: 0 auto
}

@media (width>1px) {
  d {
    e: f;
  }
}
`);
  // The final flush writes at least one line feed, even if there was no token.
  expect(formatted('')).toBe('\n');
});

test('the colon of a nested selector stays what it is', () => {
  expect(formatted('.a{color:red;&:hover{b:c}a:hover{b:c}input:checked+label{b:c}}')).toBe(`.a {
  color: red;
  &:hover {
    b: c
  }

  a:hover {
    b: c
  }

  input:checked+label {
    b: c
  }
}
`);
});

test('a comment does not tear a selector apart', () => {
  expect(formatted('.a/*b*/.c{d:e}.a/*\n*/ .c{}')).toBe(`.a/*b*/.c {
  d: e
}

.a/*
*/ .c {
}
`);
});

test('line breaks that were there stay, and tokens that span them', () => {
  const text = `a{b:c}
d{


/* e
     f */
   g:"h\\
     i";   *zoom:1}`;
  // Three line feeds follow "d{", and each is written with the indentation after it, so the two
  // empty lines hold two blanks. The escapes keep these visible at the line ends.
  expect(formatted(text)).toBe(`a {
  b: c
}
d {
 \x20
 \x20
  /* e
     f */
  g: "h\\
     i";
  *zoom:1
}
`);
});

test('addresses stay whole in capitals too, and a no-break space stays a letter', () => {
  expect(formatted('.a\u00a0b \u00a0c,\u2028{d:URL(data:a;b);e:\u00a0f}')).toBe(
    '.a\u00a0b \u00a0c,\u2028 {\n  d: URL(data:a;b);\n  e: \u00a0f\n}\n',
  );
});
