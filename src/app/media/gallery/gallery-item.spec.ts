/*
 * Checks that `placeOf` looks for a file's key before its path.
 */
import { placeOf } from './gallery-item';

it('finds a file again when its record was loaded anew, and not one that is gone', () => {
  const item = (uuid: string, filepath = '') => ({ uuid, filepath, url: '', name: '' });
  const items = [item('held'), item('1', 'uploads/a'), item('2', 'uploads/b')];
  const places = [
    ...[item('2', 'uploads/b'), item('older', 'uploads/b'), item('held', 'uploads/c')],
    ...[item('deleted'), item('deleted', 'uploads/d')],
  ].map((file) => placeOf(file, items));
  // 'held' gives 0 although its path is unknown; 'deleted' matches by neither.
  expect(places).toEqual([2, 2, 0, -1, -1]);
});
