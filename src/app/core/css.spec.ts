/*
 * Tests that write custom properties to elements in the document and read them back through
 * computed styles.
 */
import { getCssVariable, getSafeAreaInset, setCssProperties } from './css';

describe('CSS properties', () => {
  it('are set after the current task, on what the selector finds', async () => {
    const element = document.createElement('div');
    element.innerHTML = '<p></p>';
    document.body.append(element);
    setCssProperties({
      element,
      properties: [
        ['--a', 1],
        ['--b', '2px'],
      ],
      selector: 'p',
    });
    setCssProperties({ element, properties: ['--a', 3] });
    setCssProperties({ element, properties: ['--a', 4], selector: 'table' });
    expect(getCssVariable('--a', element)).toBe('');
    // The writes were queued as microtasks before this await, so they are done when the test
    // resumes.
    await Promise.resolve();
    const read = (selector: string) => getCssVariable('--a', element, selector).trim();
    // The paragraph has its own 1. No table exists, so the 4 is set nowhere and the read falls
    // back to the element's 3.
    expect([read('p'), read(''), read('table')]).toEqual(['1', '3', '3']);
    element.remove();
  });

  it('give the inset of a side, 0 when there is none', async () => {
    document.documentElement.style.setProperty('--sat', '28px');
    expect(await Promise.all([getSafeAreaInset('top'), getSafeAreaInset('left')])).toEqual([28, 0]);
    document.documentElement.removeAttribute('style');
  });
});
