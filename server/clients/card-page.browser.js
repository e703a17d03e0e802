/* global AbortSignal, document, fetch, FormData, location, parent, ResizeObserver, URLSearchParams */
// Tells the page around the frame how large the form is, and what has become of the card.
(() => {
  // nothing secret may stand in these, as any page can frame this one
  const tell = (message) => parent.postMessage(message, '*');

  new ResizeObserver(() => {
    const { offsetHeight: height, offsetWidth: width } = document.body;
    tell({ pay: true, height, width });
  }).observe(document.body);

  const form = document.querySelector('form');
  if (!form) return;
  const [cancel, save] = form.querySelectorAll('button');
  cancel.addEventListener('click', () => tell({ pay: true, cancel: true }));

  form.addEventListener('submit', async (event) => {
    event.preventDefault();
    if (save.disabled) return;
    save.disabled = true;
    try {
      const body = new URLSearchParams(new FormData(form));
      const signal = AbortSignal.timeout(30_000);
      const reply = await fetch(location.href, { method: 'POST', body, signal });
      const { status, message } = await reply.json();
      tell(status ? { pay: true, success: true } : { error: { card: [message] } });
    } catch {
      tell({ error: 'The card could not be saved. Try again.' });
    }
    save.disabled = false;
  });
})();
