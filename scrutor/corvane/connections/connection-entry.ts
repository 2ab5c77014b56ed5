/** One connection as the phone sends it. No field is sure to be there, or to be what it should be. */
export interface ConnectionEntry {
  /** The protocol. */
  type?: unknown;
  statecode?: unknown;
  laddress?: unknown;
  lport?: unknown;
  raddress?: unknown;
  rport?: unknown;
  rhost?: unknown;
  /** The user that the socket belongs to: on a phone, each app is one. */
  uid?: unknown;
  /** The process that the socket belongs to. */
  namespace?: unknown;
  /** All processes that it may belong to, when they are several. */
  namespaces?: unknown;
}
