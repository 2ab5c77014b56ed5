/*
 * Runs small scripts through `format` and checks the result in two ways. The first table compares
 * it with the exact text expected. The second parses the script and its result with acorn and
 * compares the trees, so it pins the meaning and leaves the layout open. The last test expects
 * content to come back untouched, with a mapping that holds nothing but the start.
 */
import { parse } from 'acorn';
import { expect, test } from 'vitest';
import { format } from '../format.ts';

const formatted = (content: string) => format({ mimeType: 'text/javascript', content }).content;

// No `indentString` is passed, so a level is four blanks. Each result ends with a line feed
// because the empty token at the end of the text gets a break as well. An empty line that was kept
// carries the indentation too, here three blanks and `\x20`.
test.each([
  [
    'statements',
    '  if(a)b;else if(c){d}else e;for(;;){break}for(const[a,b]of c)d;do{a}while(b);label:while(a)continue label',
    `if (a)
    b;
else if (c) {
    d
} else
    e;
for (; ; ) {
    break
}
for (const [a, b] of c)
    d;
do {
    a
} while (b);
label: while (a)
    continue label
`,
  ],
  [
    'blocks of their own',
    'switch(a){case 1:case"b":c;break;default:}try{a}catch(e){b}finally{}',
    `switch (a) {
    case 1:
    case "b":
        c;
        break;
    default:
}
try {
    a
} catch (e) {
    b
}finally {
}
`,
  ],
  [
    'functions',
    'async function*f(a,b=1,...c){for await(const d of e)yield*d}const g=async(a)=>({b}),h=a=>b=>{return a}',
    `async function* f(a, b = 1, ...c) {
    for await (const d of e)
        yield* d
}
const g = async (a) => ({b}), h = a => b => {
    return a
}
`,
  ],
  [
    'objects',
    'a={b:1,"c":[d,{e}]};f({g:1,h:function(){i},get j(){return{k:l=>m}},...n});o={p:{q:r(()=>{s}),t:1}}',
    `a = {b: 1,"c": [d, {e}]};
f({
    g: 1,
    h: function() {
        i
    },
    get j() {
        return {k: l => m}
    },
    ...n
});
o = {
    p: {
        q: r(() => {
            s
        }),
        t: 1
    }
}
`,
  ],
  [
    'classes',
    'class A extends(b,c){static#a=1;static{this.#a}static async*[b](){}get c(){return#a in this}d;static}',
    `class A extends (b, c) {
    static #a = 1;
    static {
        this.#a
    }
    static async *[b]() {
    }
    get c() {
        return #a in this
    }
    d;
    static
}
`,
  ],
  [
    'expressions',
    'a=b?.c?.[d]??(e?.5:f**-2);new a(b,typeof c,!d);({a,b:{c=1},...d}={a:1,b:[,2,,],...c})',
    `a = b?.c?.[d] ?? (e ? .5 : f ** -2);
new a(b, typeof c, !d);
({a, b: {c = 1}, ...d} = {a: 1,b: [, 2, , ],...c})
`,
  ],
  [
    'modules',
    'import a,{b as c}from"d"with{type:"json"};export*as e from"f";export{a,c};export default class{}',
    `import a, {b as c} from "d" with {type: "json"};
export * as e from "f";
export {a, c};
export default class {
}
`,
  ],
  [
    'comments, and line breaks that were there',
    `#!/bin/node
a(/*b*/c)//d

{
// e

f
// g
}
if(a)b
/* h */
c`,
    `#!/bin/node
a( /*b*/c) //d

{
    // e
   \x20
    f
    // g
}
if (a)
    b
/* h */
c
`,
  ],
])('lays out %s', (_, script, result) => {
  expect(formatted(script)).toBe(result);
});

// In these scripts a blank or line break carries meaning. Without its blank, `- -b` would read as
// `--b`, and `1 .toFixed()` would take the dot into the number. `return\n1` is two statements, so
// that break has to stay.
test.each([
  ['signs', 'a=- -b;c=+ +d;e=- --f;g=h- -i;j=k++ + ++l'],
  ['numbers', '1 .toFixed();1..toFixed();1.5.toFixed();1_0 .toFixed();1n.a'],
  ['patterns and divisions', 'a=b/c/d;e=f/ /g/.exec(h);if(a)/b/.test(c);a=b++/c;({}/a);return/a/'],
  ['line breaks that end statements', 'a\n++b\nc\n(d)\nlet\ne\nasync\nfunction f(){return\n1}'],
  [
    'words that are names too',
    'async function f(){await(a)}async a=>b;async(a)=>b;async(a);for(let of of a);',
  ],
  ['class members without a semicolon', 'class A{get\na(){}\nstatic\nb\nasync\nc(){}\n"d"=1\n;["e"]=2}'],
  ['loops over members', 'for(let in b);for(var c=("d"in e);;);for((f)of g);for(a.b in c);'],
  ['templates', `a=\`\n  b\${\nc+\`\${d}\`}\n  d\`;e\`\\u\`;\`\${f}$\`;\`$g\${h}\``],
  ['comments of markup', 'a<!--b\n--> c\nd-- >e'],
  ['names beyond ASCII', 'var\\u0061=1;𠮷=2;\\u0061 in b'],
])('%s stay the same program', (_, script) => {
  const result = formatted(script);
  // Were the text returned unchanged, the comparison of the trees would hold without proving
  // anything.
  expect(result).not.toBe(script);
  expect(program(result)).toBe(program(script));
});

/**
 * The syntax tree as text, without offsets, since those move with the layout. Throws when the text
 * does not parse, which fails the test too.
 */
function program(text: string): string {
  const tree = parse(text, { ecmaVersion: 'latest', allowReturnOutsideFunction: true });
  const isPosition = (key: string) => key === 'start' || key === 'end';
  // A key whose value becomes undefined is left out. `JSON.stringify` throws on a bigint such as
  // that of `1n`, hence the string.
  return JSON.stringify(tree, (key, value) =>
    isPosition(key) ? undefined : typeof value === 'bigint' ? String(value) : value,
  );
}

test('what is no program stays as it is', () => {
  for (const content of ['if(a b', 'function f(){', '{"a":1}', 'a="b', ''])
    expect(format({ mimeType: 'text/x-python', content })).toEqual({
      content,
      mapping: { original: [0], formatted: [0] },
    });
});
