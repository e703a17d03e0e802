/* global clearTimeout, document, fetch, setTimeout, URL, window */
// Runs in the page that asks. The calls are those of the captcha provider that real companies use.
(() => {
  const address = new URL('answer', document.currentScript.src);
  const { onload } = Object.fromEntries(new URL(document.currentScript.src).searchParams);
  const boxes = [];
  const words = {
    en: 'I am not a robot',
    es: 'No soy un robot',
    fr: 'Je ne suis pas un robot',
    ar: 'لست روبوتًا',
  };

  function render(element, options = {}) {
    const host = typeof element === 'string' ? document.getElementById(element) : element;
    const label = document.createElement('label');
    const input = document.createElement('input');
    label.style.cssText =
      'display:inline-flex;align-items:center;gap:.75rem;min-height:3rem;cursor:pointer';
    input.style.cssText = 'width:1.5rem;height:1.5rem;margin:0;accent-color:#2e7d4f';
    input.type = 'checkbox';
    label.append(input, words[document.documentElement.lang.slice(0, 2)] ?? words.en);
    host.replaceChildren(label);

    const box = { answer: '', timer: 0 };
    box.reset = () => {
      clearTimeout(box.timer);
      box.answer = '';
      input.checked = input.disabled = false;
    };
    input.addEventListener('change', async () => {
      input.disabled = true; // an answer can't be taken back
      try {
        const reply = await fetch(address, { method: 'POST' });
        const { answer, seconds } = await reply.json();
        box.answer = answer;
        box.timer = setTimeout(() => {
          box.reset();
          call(options['expired-callback']);
        }, seconds * 1000);
        call(options.callback, answer);
      } catch {
        box.reset();
        call(options['error-callback']);
      }
    });
    return boxes.push(box) - 1;
  }

  // callbacks may be given as functions or by their global names
  const call = (callback, ...values) =>
    (typeof callback === 'string' ? window[callback] : callback)?.(...values);

  window.grecaptcha = {
    render,
    reset: (id = 0) => boxes[id]?.reset(),
    getResponse: (id = 0) => boxes[id]?.answer ?? '',
    ready: (callback) => callback(),
  };
  call(onload);
})();
