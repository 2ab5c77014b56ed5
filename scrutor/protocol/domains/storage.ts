export const Database = {
  commands: {
    enable: 'again ()',
    disable: '()',
    getDatabaseTableNames: 'ask (databaseId: string): tableNames',
    executeSQL: '(databaseId: string, query: string): columnNames, values, sqlError',
  },
  events: {
    addDatabase: '(database)',
  },
  enumerations: {},
} as const;

export const IndexedDB = {
  commands: {
    enable: 'again ()',
    disable: '()',
    requestDatabaseNames: 'ask (securityOrigin: string): databaseNames',
    requestDatabase: 'ask (securityOrigin: string, databaseName: string): databaseWithObjectStores',
    requestData: `ask (securityOrigin: string, databaseName: string, objectStoreName: string, indexName: string,
      skipCount: number, pageSize: number, keyRange?: object): objectStoreDataEntries, hasMore`,
    clearObjectStore: '(securityOrigin: string, databaseName: string, objectStoreName: string)',
  },
  events: {},
  enumerations: {
    KeyType: { Number: 'number', String: 'string', Date: 'date', Array: 'array' },
    KeyPathType: { Null: 'null', String: 'string', Array: 'array' },
  },
} as const;

/** A `storageId` holds `securityOrigin` and `isLocalStorage`. */
export const DOMStorage = {
  commands: {
    enable: 'again ()',
    disable: '()',
    getDOMStorageItems: 'ask (storageId: object): entries',
    setDOMStorageItem: '(storageId: object, key: string, value: string)',
    removeDOMStorageItem: '(storageId: object, key: string)',
  },
  events: {
    domStorageItemsCleared: '(storageId)',
    domStorageItemRemoved: '(storageId, key)',
    domStorageItemAdded: '(storageId, key, newValue)',
    domStorageItemUpdated: '(storageId, key, oldValue, newValue)',
  },
  enumerations: {},
} as const;

export const ApplicationCache = {
  commands: {
    getFramesWithManifests: 'ask (): frameIds',
    enable: 'again ()',
    getManifestForFrame: 'ask (frameId: string): manifestURL',
    getApplicationCacheForFrame: 'ask (frameId: string): applicationCache',
  },
  events: {
    applicationCacheStatusUpdated: '(frameId, manifestURL, status)',
    networkStateUpdated: '(isNowOnline)',
  },
  enumerations: {},
} as const;

export const FileSystem = {
  commands: {
    enable: 'again ()',
    disable: '()',
    requestFileSystemRoot: 'ask (origin: string, type: string): errorCode, root',
    requestDirectoryContent: 'ask (url: string): errorCode, entries',
    requestMetadata: 'ask (url: string): errorCode, metadata',
    requestFileContent: `again (url: string, readAsText: boolean, start?: number, end?: number,
      charset?: string): errorCode, content, charset`,
    deleteEntry: '(url: string): errorCode',
  },
  events: {},
  enumerations: {},
} as const;
