import { TestBed } from '@angular/core/testing';
import { NetworkService } from './network.service';
import { NETWORK, NetworkStatus } from './platform/network';

describe('NetworkService', () => {
  beforeEach(() => vi.useFakeTimers());
  afterEach(() => vi.useRealTimers());

  it('passes a change on once it has lasted half a second', () => {
    let tell!: (status: NetworkStatus) => void;
    const ability = { onChange: (listener: typeof tell) => ((tell = listener), () => undefined) };
    TestBed.configureTestingModule({ providers: [{ provide: NETWORK, useValue: ability }] });
    const network = TestBed.inject(NetworkService);
    const heard: boolean[] = [];
    network.isOnline$.subscribe((online) => heard.push(online));
    // The starting state is debounced too, so this puts the first true into the list.
    vi.advanceTimersByTime(500);

    tell({ connected: false });
    expect(document.body.classList).toContain('qvn-offline');
    vi.advanceTimersByTime(300);
    tell({ connected: true });
    vi.advanceTimersByTime(500);
    // The return after 300 ms restarted the wait, and the settled value equals the last one, so
    // nothing new is heard.
    expect(heard).toEqual([true]);
    expect(document.body.classList).not.toContain('qvn-offline');

    // told twice, it doesn't begin to count anew
    tell({ connected: false });
    vi.advanceTimersByTime(300);
    tell({ connected: false });
    // 300 + 200 ms reach the limit counted from the first report.
    vi.advanceTimersByTime(200);
    expect(heard).toEqual([true, false]);
    expect(network.isOnline()).toBe(false);
  });
});
