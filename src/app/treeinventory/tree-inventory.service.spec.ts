import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { AskService } from '../signin/ask.service';
import { TreeInventoryService } from './tree-inventory.service';
import type { TreeFields } from './tree-payload';

it('a project that is read while one of its trees is moved has the tree at its new place', async () => {
  let place = 'old';
  const ask = {
    async get() {
      const data = place;
      if (data === 'old') void service.saveTree({ work_types: [] } as unknown as TreeFields);
      return { data };
    },
    async post() {
      place = 'new';
      return { data: {} };
    },
  };
  TestBed.configureTestingModule({
    providers: [provideTranslateService(), { provide: AskService, useValue: ask }],
  });
  const service = TestBed.inject(TreeInventoryService);
  expect(await service.fetch(1)).toEqual({ data: 'new' });
});
