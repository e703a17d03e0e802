/*
 * Checks the calls for clients, contacts and addresses through a running server, from the request
 * to the reply. Each test starts its own server and signs in a user, so changes in one test don't
 * reach another. Within a test the steps build on each other, and their order matters. The
 * expected names, ids and counts come from the seed: 48 clients, numbered from 10001 in the order
 * of its book. Many steps send a request twice or send a faulty one, then read the data back to
 * see that nothing more has changed.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { start } from '../testing.ts';
import type { Client, ClientAddress, Contact } from './records.ts';

const names = (found: Client[]) => found.map(({ name }) => name);

test('the client book comes in pages, the newest first, and only with the right to it', async () => {
  const server = await start();
  const olivia = await server.as('olivia.hart');
  const pages = [];
  // 48 clients in pages of 20 make 20, 20 and 8. The fourth page lies past the end and is empty,
  // not an error.
  for (const page of [1, 2, 3, 4]) pages.push((await olivia.post(`/clients/get/${page}`)).body);
  assert.deepEqual(
    pages.map((page) => [page.data.length, page.total, page.last_page, page.has_more_pages]),
    [
      [20, 48, 3, true],
      [20, 48, 3, true],
      [8, 48, 3, false],
      [0, 48, 3, false],
    ],
  );
  // The ids of all pages in a row must run from 10048 down to 10001, which shows that no client is
  // skipped or repeated between pages.
  assert.deepEqual(
    pages.flatMap(({ data }) => data.map(({ id }: Client) => id)),
    Array.from({ length: 48 }, (_, index) => 10048 - index),
  );
  assert.equal((await (await server.as('diego.ramos')).post('/clients/get/1')).status, 403);
});

test('clients are found by their words and by filters', async () => {
  const olivia = await (await start()).as('olivia.hart');
  const garden = "O'Neill & Daughters <Garden Centre>";
  const school = 'Chapel Street Public School';
  // Expected names stand in the order of the reply, the newest client first. Words match in any
  // order, without regard to case, accents or the kind of apostrophe, but one client must have
  // them all: words from two clients find nobody. A percent sign is plain text, and an empty list
  // or search doesn't narrow the list. The tax is found although its value is sent as text.
  const cases: [object, string[]][] = [
    [{ search: 'BELANGER helene' }, ['Hélène Bélanger']],
    [{ search: 'o’neill <garden' }, [garden]],
    [{ search: 'حداد' }, ['ليلى حداد']],
    [{ search: 'larkspur 61' }, ['Margaret Whitlock']],
    [{ search: 'whiteduck' }, [school]],
    [{ search: 'mei.tanaka@' }, ['Town of Fernhollow']],
    [{ search: '(705) 555-0133' }, [garden]],
    [{ search: 'margaret okonkwo' }, []],
    [{ search: '%' }, []],
    [{ user_type: '3', brands: [], search: '' }, [school, 'Town of Fernhollow']],
    [{ user_type: '3', brand_id: 2 }, ['Town of Fernhollow']],
    [{ tag_names: ['school', 'Hedge'] }, [school, 'Hélène Bélanger']],
    [{ tag_names: ['No such tag'] }, []],
    [{ clients_taxes: [{ name: 'GST', value: '5', rate: 1.05 }] }, [school]],
    [{ estimator_id: [10] }, ['Walter Brandt', 'Hélène Bélanger']],
  ];
  for (const [filters, expected] of cases) {
    const found = await olivia.data('/clients/get/1', { filters });
    // The filters serve as the message, as otherwise a failure in the loop wouldn't tell which
    // case it was.
    assert.deepEqual(names(found), expected, JSON.stringify(filters));
  }

  // The day comes from a reply, since the seed counts its dates back from the present. The same
  // day at both ends must still include the client created on it.
  const day = (await olivia.data('/leads/fetch/20003')).lead.date_created.slice(0, 10);
  const filters = { date_from: day, date_to: day };
  assert.deepEqual(names(await olivia.data('/clients/get/1', { filters })), ['Daniel Okonkwo']);
});

test('a client is made with contacts and first lead, and changes only in what is sent', async () => {
  const olivia = await (await start()).as('olivia.hart');
  // client_id is a temporary id chosen by the sender. The contact columns are read row by row: the
  // second row is empty, and the third is marked in client_print.
  const form = {
    client_id: 1766750000000,
    new_client_name: ' Ada Quill ',
    new_client_type: '2',
    new_client_address: '5 Elm Street',
    new_client_city: 'Fernhollow',
    new_client_lat: '44.3',
    tag_names: ['storm', 'Orchard'],
    tax: { name: 'GST', value: 5, rate: 1.05 },
    client_name: ['Ada', null, 'Ben'],
    client_email: ['ada@example.com', null, null],
    client_phone: [null, null, '17055550199#12'],
    client_print: ['0', '0', '1'],
    new_client_lead: 'Two\nlines',
    est_services: '101|102',
    est_products: '125',
    reffered: 3,
    reff_id: '4',
  };
  const made = await olivia.data('/clients/create', form);
  // The repeat has the same temporary id and must get the same client and lead ids.
  assert.deepEqual(await olivia.data('/clients/create', form), made, 'a repeat makes nothing');
  assert.equal((await olivia.post('/clients/create', { client_id: 1766750000001 })).status, 400);

  const client: Client = await olivia.data(`/clients/details/${made.client_id}`);
  // Only the fields named here are compared. The third row is the primary contact although the
  // first was added before it, and the lead has that contact too. With no address of its own sent,
  // the lead takes the client's.
  assert.partialDeepStrictEqual(client, {
    name: 'Ada Quill',
    client_type: 2,
    brand_id: 1,
    client_tax_rate: 1.05,
    tags: [{ name: 'Storm' }, { name: 'Orchard' }],
    primary_contact: {
      cc_name: 'Ben',
      cc_phone_view: '(705) 555-0199 #12',
      cc_phone_clean: '17055550199',
    },
    leads: [
      {
        id: made.lead_id,
        address: '5 Elm Street',
        latitude: 44.3,
        body: 'Two<br />lines',
        lead_status_name: 'New',
        contact: { cc_name: 'Ben' },
        services: [{ id: 101 }, { id: 102 }],
        products: [{ id: 125 }],
        reffered_client: null,
        reffered_user: { firstname: 'Diego' },
      },
    ],
  });
  // Three rows were sent, and the empty one makes no contact.
  assert.equal(client.contacts.length, 2);

  // The temporary id still reaches the client. A null city empties the field, while a null
  // latitude leaves 44.3 in place; comparing the whole reply shows that nothing else moved.
  await olivia.data('/clients/update/1766750000000', {
    ...{ client_city: null, client_lat: null },
    client_tags: [],
  });
  assert.deepEqual(await olivia.data(`/clients/details/${client.id}`), {
    ...client,
    client_city: '',
    tags: [],
    client_tags: [],
  });
  assert.equal(
    (await olivia.post(`/clients/update/${client.id}`, { client_name: '' })).status,
    400,
  );
  await olivia.data(`/clients/update/${client.id}`, { client_tax_name: null });
  // Checks two things at once: the refused empty name has left the old one, and a null tax name
  // removes the tax fields altogether.
  const after = await olivia.data(`/clients/details/${client.id}`, {});
  assert.deepEqual([after.name, 'client_tax_name' in after], ['Ada Quill', false]);

  // An unknown client is answered without data, not with an error.
  assert.deepEqual((await olivia.get('/clients/details/19999')).body, { status: true });
});

test('a client always has one primary contact, and their leads one to call', async () => {
  const olivia = await (await start()).as('olivia.hart');
  const primaries = async () =>
    (await olivia.data('/clients/details/10003')).contacts.map((one: Contact) => one.cc_print);
  const eve = { cc_client_id: 10003, cc_name: 'Eve', cc_email: 'eve@example.com' };

  // Each change breaks one rule, so exactly one field may be reported. With neither an e-mail
  // address nor a phone, that field is cc_phone.
  for (const [change, field] of [
    [{ cc_name: ' ' }, 'cc_name'],
    [{ cc_email: '' }, 'cc_phone'],
    [{ cc_email: 'eve@example' }, 'cc_email'],
    [{ cc_phone: '555' }, 'cc_phone'],
  ] as const) {
    const { status, body } = await olivia.post('/contacts/create', { ...eve, ...change });
    assert.deepEqual([status, Object.keys(body.data)], [422, [field]]);
  }

  const { contact_id, contacts } = await olivia.data('/contacts/create', eve);
  assert.equal((await olivia.data('/contacts/create', eve)).contact_id, contact_id, 'a repeat');
  assert.deepEqual(await primaries(), [1, 0]);
  await olivia.data(`/contacts/update/${contact_id}`, { cc_primary: true });
  assert.deepEqual(await primaries(), [0, 1]);

  // The lead gets the new contact first, so that deleting this contact has to hand the lead to the
  // one who remains.
  await olivia.data('/leads/update_lead', { lead_id: 20003, lead_contact_id: contact_id });
  await olivia.data(`/contacts/delete/${contact_id}`, {});
  // Deleting again must pass quietly, as a request may come twice.
  await olivia.data(`/contacts/delete/${contact_id}`, {});
  const { lead } = await olivia.data('/leads/fetch/20003');
  assert.equal(lead.contact.cc_name, 'Daniel Okonkwo');
  assert.equal((await olivia.post(`/contacts/delete/${contacts[0].cc_id}`)).status, 409);
  // The contact is still there after the refusal, so a refused request leaves no trace.
  assert.deepEqual(await primaries(), [1]);
});

test("a client's addresses follow their leads, and are named and deleted", async () => {
  const olivia = await (await start()).as('olivia.hart');
  const addresses = async (client = 10001): Promise<ClientAddress[]> =>
    (await olivia.post('/leads/addresses', { client_id: `${client}` })).body.addresses;
  const grouped = (all: ClientAddress[]) =>
    all.map((one) => [one.address, one.name, one.leads.length]);

  const before = await addresses();
  assert.deepEqual(grouped(before), [
    ['600 Main Street', '', 1],
    ['30 Pavilion Way', 'Millrace Park', 2],
    ['300 Station Road', '', 1],
  ]);
  // The client's own address stays in the list with no leads, while the new one joins at the end.
  await olivia.data('/leads/update_lead', { lead_id: 20001, lead_address: '9 Elm Street' });
  // somebody has typed it, and nobody has found it
  const typed = { lead_address: '30 pavilion way', latitude: 0, longitude: 0 };
  await olivia.data('/leads/update_lead', { lead_id: 20058, ...typed });
  const after = await addresses();
  // The address differs only in case, so it joins the park: the count goes from 2 to 3, the name
  // stays, and the latest spelling is shown.
  assert.deepEqual(grouped(after), [
    ['600 Main Street', '', 0],
    ['30 pavilion way', 'Millrace Park', 3],
    ['300 Station Road', '', 0],
    ['9 Elm Street', '', 1],
  ]);
  // The zeros sent with the typed address must not replace the known position.
  assert.deepEqual(
    [after[1]?.id, after[1]?.latitude, after[1]?.longitude],
    [before[1]?.id, before[1]?.latitude, before[1]?.longitude],
  );

  const [own, park, station] = after.map(({ id }) => ({ id }));
  await olivia.data('/leads/addresses/update', { ...station, name: 'x'.repeat(60) });
  // A name of 60 characters is cut to 50, not refused.
  assert.equal((await addresses())[2]?.name, 'x'.repeat(50));
  // Neither the client's own address nor one with leads can be deleted.
  for (const address of [own, park]) {
    assert.equal((await olivia.post('/leads/addresses/delete', address)).status, 409);
  }
  await olivia.data('/leads/addresses/delete', station);
  await olivia.data('/leads/addresses/delete', station);
  assert.deepEqual((await addresses()).length, 3);

  // a client's former address without a lead is no longer among their addresses
  await olivia.data('/clients/update/10048', { client_address: '1 Elm Street' });
  assert.deepEqual(grouped(await addresses(10048)), [['1 Elm Street', '', 0]]);
});

test('the search of a large book knows every change at once, and none that was refused', async () => {
  const server = await start();
  const olivia = await server.as('olivia.hart');
  const count = async (search: string) =>
    (await olivia.post('/clients/get/1', { filters: { search } })).body.total;
  // Searching before each change matters: it lets the server build its list of search texts, so
  // that an outdated list would show up afterwards.
  assert.equal(await count(''), 48);
  await server.post('dev/clients', { count: 500 });
  assert.equal(await count(''), 548);

  await olivia.data('/clients/update/10300', { client_name: 'Quince' });
  assert.equal(await count('quince'), 1);
  await olivia.data('/contacts/update/15001', { cc_name: 'Peter Quince' });
  // The address has the searched word, but the empty name gets the request refused. The count of 2
  // is the renamed client and the one with the renamed contact.
  await olivia.post('/clients/update/10301', { client_name: '', client_address: '1 Quince Way' });
  assert.equal(await count('quince'), 2);

  await server.post('dev/reset');
  assert.deepEqual([await count('quince'), await count('')], [0, 48]);
});
