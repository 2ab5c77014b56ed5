export const fileCount = 20_000;
const hostCount = 200;

/** The first host has so many of the files in one folder. */
export const largeFolder = { host: hostName(0), name: 'chunks', size: 2000 };

/** The answer to `Page.getResourceTree` for a page with all these files. */
export function frameTree() {
  const url = 'https://shop.test/';
  const frame = {
    id: 'main',
    loaderId: 'load',
    url,
    securityOrigin: 'https://shop.test',
    mimeType: 'text/html',
  };
  const resources = Array.from({ length: fileCount }, (_, index) => ({
    url: fileURL(index),
    type: 'Script',
    mimeType: 'text/javascript',
  }));
  return { frameTree: { frame, resources } };
}

/** Names are scattered, so that files do not come in the order in which they are listed. */
function fileURL(index: number): string {
  const name = `module-${((index * 2_654_435_761) % 2 ** 32).toString(36)}.js`;
  if (index < largeFolder.size) return `https://${largeFolder.host}/${largeFolder.name}/${name}`;
  return `https://${hostName(1 + (index % (hostCount - 1)))}/static/part-${index % 7}/${name}`;
}

function hostName(index: number): string {
  return `cdn-${String(index).padStart(3, '0')}.shop.test`;
}
