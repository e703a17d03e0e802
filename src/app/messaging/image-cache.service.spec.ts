/*
 * Runs the image cache against a mock HTTP backend, with a signal in place of the network state
 * and object URLs that are numbered blob:1, blob:2 and so on. `show` reads an address as a
 * template would, `arrive` answers the request which that caused, and `shown` holds the object
 * URLs that were created and not yet revoked. After each test, `verify` fails if a request was
 * made that the test didn't expect.
 */
import { computed, signal } from '@angular/core';
import { HttpTestingController } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { CoreService } from '../core/core.service';
import { NetworkService } from '../core/network.service';
import { startApp } from '../signin/session.testing';
import { ImageCacheService } from './image-cache.service';

const OAK = 'https://oak.example/uploads/oak.png';
const MB = 1024 * 1024;

describe('ImageCacheService', () => {
  const isOnline = signal(true);
  let server: HttpTestingController;
  let images: ImageCacheService;
  const shown = new Set<string>();

  /** Shows a picture as a template does. */
  const show = (address: string) => {
    const source = computed(() => images.getImage(address));
    source();
    return source;
  };
  const arrive = (address: string, megabytes = 0) => {
    const blob = new Blob(['oak']);
    // The size is faked, as real pictures of 20 MB would slow the test. The 3 bytes keep it above
    // 0, since `makeRoom` passes over entries of size 0.
    Object.defineProperty(blob, 'size', { value: megabytes * MB + 3 });
    server.expectOne(address).flush(blob);
  };

  beforeEach(() => {
    isOnline.set(true);
    shown.clear();
    let last = 0;
    URL.createObjectURL = () => {
      shown.add(`blob:${++last}`);
      return `blob:${last}`;
    };
    URL.revokeObjectURL = (url) => void shown.delete(url);
    server = startApp({}, [{ provide: NetworkService, useValue: { isOnline } }]);
    images = TestBed.inject(ImageCacheService);
  });
  afterEach(() => server.verify());

  it('fetches a picture once, whatever stands behind its address, and shows it offline too', () => {
    const [first, second] = [show(OAK), show(OAK + '?1')];
    expect(first()).toMatch(/^data:image/);
    arrive(OAK);
    isOnline.set(false);
    expect([first(), second(), show(OAK)()]).toEqual(['blob:1', 'blob:1', 'blob:1']);
  });

  it('fetches no picture that this device has sent', () => {
    images.keep(OAK, new Blob(['oak']));
    expect(show(OAK)()).toBe('blob:1');
  });

  it('leaves an address alone offline, on the device, and when its picture cannot be had', () => {
    expect(show('blob:9')()).toBe('blob:9');
    // The query is cut off, so the first is requested as OAK. It fails offline and leaves the
    // cache, to be fetched again later; the 404 comes online and stays, so `gone` causes no second
    // request.
    const [cut, gone] = [show(OAK + '?1'), show(OAK + 'x')];
    server.expectOne(OAK + 'x').flush(new Blob(), { status: 404, statusText: 'Gone' });
    isOnline.set(false);
    server.expectOne(OAK).error(new ProgressEvent('error'));
    expect([cut(), gone()]).toEqual([OAK + '?1', OAK + 'x']);
    isOnline.set(true);
    cut();
    arrive(OAK);
    expect([cut(), gone()]).toEqual(['blob:1', OAK + 'x']);
  });

  it('keeps 50 MB of the latest seen, and nothing after the sign-out', () => {
    // Showing "a" again moves it behind "b". When "c" arrives, 60 MB are over the limit, and "b"
    // goes as the one unused for longest, which leaves 40 MB.
    for (const name of ['a', 'b', 'c']) {
      show(OAK + name);
      arrive(OAK + name, 20);
      show(OAK + 'a');
    }
    expect([...shown]).toEqual(['blob:1', 'blob:3']);
    show(OAK);
    TestBed.inject(CoreService).emit('logout');
    expect(server.expectOne(OAK).cancelled).toBe(true);
    expect(shown.size).toBe(0);
  });
});
