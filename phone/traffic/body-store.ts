/** Bodies that windows may still ask for: so many bytes in all, then the oldest go. */
export class BodyStore {
  readonly #bodies = new Map<string, { bytes: Buffer; contentType?: string }>();
  #size = 0;

  constructor(readonly capacity = 128 * 1024 * 1024) {}

  put(requestId: string, bytes: Buffer, contentType?: string): void {
    this.#bodies.set(requestId, { bytes, contentType });
    this.#size += bytes.length;
    for (const [oldest, body] of this.#bodies) {
      if (this.#size <= this.capacity) break;
      this.#bodies.delete(oldest);
      this.#size -= body.bytes.length;
    }
  }

  get(requestId: string): { bytes: Buffer; contentType?: string } | undefined {
    return this.#bodies.get(requestId);
  }
}
