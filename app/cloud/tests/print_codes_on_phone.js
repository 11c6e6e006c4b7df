// print_codes_on_phone.js ADDRESS...: opens the codes of prints, and says for each which photo the phone shows at once; none,
// if it leaves the choice to the guest.
const phones = require('../../../testing/phones/phones.js');

phones.run(phones.onPhone('old', {isWeChat: true}, async phone => {
    for (const address of process.argv.slice(2)) {
        await phone.page.goto(address);
        console.log(await phone.page.evaluate(() => {
            const shown = document.querySelector('.viewer:not([hidden]) .image');
            return shown ? decodeURIComponent(new URL(shown.src).pathname) : 'none';
        }));
    }
}));
