import { readdir, readFile, readlink } from 'node:fs/promises';

/** Socket number to the names of the processes that hold it, as far as the system lets us look. */
export type SocketOwners = Map<number, string[]>;

/** The owners of all open sockets (Linux). Other users' processes stay closed to us. */
export async function socketOwners(): Promise<SocketOwners> {
  const owners: SocketOwners = new Map();
  const processes = (await readdir('/proc')).filter(name => /^\d+$/.test(name));
  await Promise.all(
    processes.map(async id => {
      // A process may end while we look.
      const sockets = await socketsOf(id).catch(() => []);
      if (!sockets.length) return;
      const name = await readFile(`/proc/${id}/comm`, 'utf8').catch(() => '');
      for (const socket of sockets) owners.set(socket, [...(owners.get(socket) ?? []), name.trim()]);
    }),
  );
  return owners;
}

async function socketsOf(processId: string): Promise<number[]> {
  const folder = `/proc/${processId}/fd`;
  const links = await Promise.all(
    (await readdir(folder)).map(file => readlink(`${folder}/${file}`).catch(() => '')),
  );
  return links.flatMap(link => Number(/^socket:\[(\d+)\]$/.exec(link)?.[1]) || []);
}
