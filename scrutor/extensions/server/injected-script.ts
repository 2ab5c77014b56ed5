import apiText from '../api/injected-api.ts?bundled';
import type { ExtensionDescriptor } from '../extension-server.ts';

/**
 * The text of a function, which the host calls in every frame of the extension's origin, each time with another
 * identifier. It gives that frame the global `velsor`.
 */
export function buildExtensionAPIInjectedScript(extensionInfo: ExtensionDescriptor, tabId: unknown): string {
  return [
    '(function(injectedScriptId){ ',
    apiText,
    buildPlatformExtensionAPI(extensionInfo, tabId),
    'platformExtensionAPI(bundle.injectedExtensionAPI(injectedScriptId));',
    'return {};',
    '})',
  ].join('\n');
}

function buildPlatformExtensionAPI(extensionInfo: ExtensionDescriptor, tabId: unknown): string {
  return (
    `var extensionInfo = ${JSON.stringify(extensionInfo)};` +
    `var tabId = ${JSON.stringify(tabId)};` +
    'function platformExtensionAPI(root){ root.inspectedWindow.tabId = tabId; window.velsor = root; }'
  );
}
