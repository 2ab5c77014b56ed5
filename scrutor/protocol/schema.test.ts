import { expect, test } from 'vitest';
import { generateCommands } from './schema.ts';

test('a schema gives enumerations, commands and events, with references resolved', () => {
  const registrations = generateCommands({
    domains: [
      {
        domain: 'CSS',
        types: [
          { id: 'Source', type: 'string', enum: ['console-api', 'xml', 'dirxml', 'user-agent'] },
          {
            id: 'Region',
            type: 'object',
            properties: [{ name: 'regionOverset', type: 'string', enum: ['fit'] }, { name: 'nodeId' }],
          },
        ],
        commands: [
          {
            name: 'setText',
            parameters: [
              { name: 'node', $ref: 'DOM.NodeId' },
              { name: 'region', $ref: 'Region' },
              { name: 'ranges', type: 'array', optional: true },
            ],
            returns: [{ name: 'style' }],
            error: {},
          },
        ],
        events: [{ name: 'changed', parameters: [{ name: 'sheet' }] }, { name: 'cleared' }],
      },
      { domain: 'DOM', types: [{ id: 'NodeId', type: 'integer' }] },
    ],
  });
  const css = { domain: 'CSS' };
  expect(registrations).toEqual([
    {
      ...css,
      kind: 'enumeration',
      name: 'Source',
      members: { ConsoleAPI: 'console-api', XML: 'xml', DirXML: 'dirxml', UserAgent: 'user-agent' },
    },
    { ...css, kind: 'enumeration', name: 'RegionRegionOverset', members: { Fit: 'fit' } },
    {
      ...css,
      kind: 'command',
      name: 'setText',
      parameters: [
        { name: 'node', type: 'number', optional: false },
        { name: 'region', type: 'object', optional: false },
        { name: 'ranges', type: 'object', optional: true },
      ],
      reply: ['style'],
      errorData: true,
    },
    { ...css, kind: 'event', name: 'changed', parameters: ['sheet'] },
    { ...css, kind: 'event', name: 'cleared', parameters: [] },
  ]);
});
