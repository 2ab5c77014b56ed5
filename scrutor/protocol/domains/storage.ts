export const Database = {
  commands: {
    enable: '()',
    disable: '()',
    getDatabaseTableNames: '(databaseId: string): tableNames',
    executeSQL: '(databaseId: string, query: string): columnNames, values, sqlError',
  },
  events: {
    addDatabase: '(database)',
  },
  enumerations: {},
} as const;

export const IndexedDB = {
  commands: {
    enable: '()',
    disable: '()',
    requestDatabaseNames: '(securityOrigin: string): databaseNames',
    requestDatabase: '(securityOrigin: string, databaseName: string): databaseWithObjectStores',
    requestData: `(securityOrigin: string, databaseName: string, objectStoreName: string, indexName: string,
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
    enable: '()',
    disable: '()',
    getDOMStorageItems: '(storageId: object): entries',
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
    getFramesWithManifests: '(): frameIds',
    enable: '()',
    getManifestForFrame: '(frameId: string): manifestURL',
    getApplicationCacheForFrame: '(frameId: string): applicationCache',
  },
  events: {
    applicationCacheStatusUpdated: '(frameId, manifestURL, status)',
    networkStateUpdated: '(isNowOnline)',
  },
  enumerations: {},
} as const;

export const FileSystem = {
  commands: {
    enable: '()',
    disable: '()',
    requestFileSystemRoot: '(origin: string, type: string): errorCode, root',
    requestDirectoryContent: '(url: string): errorCode, entries',
    requestMetadata: '(url: string): errorCode, metadata',
    requestFileContent: `(url: string, readAsText: boolean, start?: number, end?: number,
      charset?: string): errorCode, content, charset`,
    deleteEntry: '(url: string): errorCode',
  },
  events: {},
  enumerations: {},
} as const;
