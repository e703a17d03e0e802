/** Runs the jobs of one name one after another, in a browser those of all its tabs. */
export type InTurn = <T>(name: string, job: () => Promise<T>) => Promise<T>;

export function turns(): InTurn {
  const last = new Map<string, Promise<unknown>>();
  return <T>(name: string, job: () => Promise<T>) => {
    // not there in old web views, nor where the page isn't loaded safely
    if ('locks' in navigator) return navigator.locks.request(`quorvin_${name}`, job) as Promise<T>;
    const turn = (last.get(name) ?? Promise.resolve()).then(job, job);
    last.set(name, turn);
    return turn;
  };
}
