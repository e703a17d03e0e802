import { Component } from '@angular/core';
import { ProjectTabBase } from '../project-tab.base';

@Component({ selector: 'app-client-project-invoices', template: '' })
export class ClientProjectInvoicesComponent extends ProjectTabBase {}
