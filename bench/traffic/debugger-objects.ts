import type { CDPSession } from 'playwright';

/** The build renames classes but not their methods, so each kind is known by a method that only it has. */
const kinds = {
  files: 'requestOriginalContent',
  linkifiers: 'linkifyRawLocation',
  liveLocations: 'rawLocation',
};

export type DebuggerObjects = Record<keyof typeof kinds, number>;

/** How many of the objects that serve the debugging of scripts are alive in the page. */
export async function countDebuggerObjects(session: CDPSession): Promise<DebuggerObjects> {
  const objectGroup = 'census';
  const prototype = await session.send('Runtime.evaluate', { expression: 'Object.prototype', objectGroup });
  const { objects } = await session.send('Runtime.queryObjects', {
    prototypeObjectId: prototype.result.objectId!,
    objectGroup,
  });
  const { result } = await session.send('Runtime.callFunctionOn', {
    objectId: objects.objectId,
    functionDeclaration: `function(kinds) {
      const count = method => this.filter(object => method in object && !Object.hasOwn(object, 'constructor')).length;
      return Object.fromEntries(Object.entries(kinds).map(([kind, method]) => [kind, count(method)]));
    }`,
    arguments: [{ value: kinds }],
    returnByValue: true,
  });
  await session.send('Runtime.releaseObjectGroup', { objectGroup });
  return result.value;
}
